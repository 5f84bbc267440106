/*
 * Measures what stays in memory once work is over, first for dialogs that were opened and closed,
 * then for a large note. Both parts start a workbench of their own, take one reading before and
 * one after, and report the difference against a limit. The first asks the page for its elements
 * and heap, the second adds up processes of the operating system.
 */
import {execFileSync} from "node:child_process"
import {writeFile} from "node:fs/promises"
import {setTimeout as pause} from "node:timers/promises"
import {showsWindows} from "../../testing/bare-browser"
import {startWorkbench, type Workbench} from "../../testing/workbench"

// What a long day leaves behind.

function report(name: string, amount: number, limit: number, unit: string) {
  // An amount over the limit gets a cross but throws nothing, so the measurements after it still
  // run.
  console.log(`${amount <= limit ? "✓" : "✗"} ${name}: ${amount.toFixed(0)} ${unit} (at most ${limit})`)
}

/** Megabytes of the host with all that it started. */
function memoryOf({application}: Workbench): number {
  // The `=` after each column name leaves out the header, so every line holds three numbers.
  const table = execFileSync("ps", ["-eo", "pid=,ppid=,rss="], {encoding: "utf8"}).trim().split("\n")
  const processes = table.map(line => line.trim().split(/\s+/).map(Number))
  const own = new Set([application.process.pid])
  let sum = 0
  // A process stands behind the one that started it.
  for (const [pid, parent, kilobytes] of processes) {
    if (!own.has(pid) && !own.has(parent)) continue
    // Lets later lines find their parent here: if 10 is the host, 11 its child and 12 a child of
    // 11, all three are counted.
    own.add(pid)
    sum += kilobytes! / 1000
  }
  return sum
}

async function dialogs() {
  const workbench = await startWorkbench({isHeaded: showsWindows})
  const {page} = workbench
  const session = await page.context().newCDPSession(page)
  async function openPreferences(times: number) {
    for (let time = 0; time < times; time++) {
      await page.getByRole("button", {name: "Settings", exact: true}).click()
      await page.getByRole("dialog").waitFor()
      await page.keyboard.press("Escape")
      await page.getByRole("dialog").waitFor({state: "detached"})
    }
    // The last one is let go when what it has begun is over.
    await pause(2000)
    // Without this, elements that are merely waiting to be collected would count as left behind.
    await session.send("HeapProfiler.collectGarbage")
    const {nodes} = await session.send("Memory.getDOMCounters")
    const {usedSize} = await session.send("Runtime.getHeapUsage")
    return {nodes, megabytes: usedSize / 1e6}
  }
  try {
    // The first five openings put what is loaded only once into the baseline.
    const before = await openPreferences(5)
    const after = await openPreferences(100)
    report("elements that 100 dialogs leave", after.nodes - before.nodes, 0, "elements")
    report("memory that 100 dialogs leave", after.megabytes - before.megabytes, 3, "MB")
  } finally {
    await workbench.dispose()
  }
}

async function largeNote() {
  const sentence = "Some text with **bold** words, to make it longer. "
  const section = (at: number) => `## Heading ${at}\n\n${sentence.repeat(50)}\n\nA [link](small.md).\n\n`
  // A section has about 2,540 characters, 2,500 of them from the repeated sentence, so 8,000
  // sections make about 20 MB.
  const large = Array.from({length: 8000}, (_, at) => section(at)).join("")
  const workbench = await startWorkbench({
    files: {"small.md": "A [[large]] note.\n"},
    isHeaded: showsWindows,
  })
  try {
    await workbench.open("small.md")
    await pause(5000)
    const before = memoryOf(workbench)
    // Written after the first reading, so that whatever the workbench keeps for the new file is
    // part of the difference.
    await writeFile(workbench.path("large.md"), large)
    await workbench.open("large.md")
    await workbench.page.getByText("Heading 20", {exact: true}).first().waitFor()
    await workbench.page.keyboard.press("Control+w")
    await workbench.page.locator('.tab[data-tab-path$="/large.md"]').waitFor({state: "detached"})
    await pause(60_000)
    const name = `memory that a note of ${(large.length / 1e6).toFixed(0)} MB leaves a minute after it was closed`
    report(name, memoryOf(workbench) - before, 100, "MB")
  } finally {
    await workbench.dispose()
  }
}

await dialogs()
await largeNote()
