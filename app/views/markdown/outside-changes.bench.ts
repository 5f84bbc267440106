/*
 * Measures how long the page is busy with taking in a file rewritten on disk, against opening the
 * same note. Both runs go through busyWith, which reads a running DevTools counter before and
 * after; the second run overwrites the file that the first has opened.
 */
import {writeFile} from "node:fs/promises"
import {setTimeout as sleep} from "node:timers/promises"
import {createLongNote} from "../../../dev/speed/long-note"
import {compare, Took} from "../../../testing/bench"
import {startWorkbench} from "../../../testing/workbench"

const note = createLongNote(1e6)
const lines = note.split("\n")
/**
 * With 20,000 lines this is 40: every 40th line changes, the first included.
 */
const distance = Math.floor(lines.length / 500)
const changed = lines.map((line, index) => (index % distance ? line : `Changed: ${line}`)).join("\n")

const rounds = 7
const names = Array.from({length: rounds + 2}, (_, index) => `${index}.md`)
const workbench = await startWorkbench({files: Object.fromEntries(names.map(name => [name, note]))})
const {page} = workbench
const session = await page.context().newCDPSession(page)
await session.send("Performance.enable")

/** How long the page has been busy so far, in milliseconds. */
async function busyTime() {
  const {metrics} = await session.send("Performance.getMetrics")
  return metrics.find(({name}) => name === "TaskDuration")!.value * 1000
}

/** How long the page is busy with something, up to the end of all that it sets off. */
async function busyWith(work: () => Promise<unknown>) {
  const start = await busyTime()
  await work()
  // Going from 300 to 420 ms waits another half second; from 420 to 425 ends it.
  for (let [before, now] = [start, await busyTime()]; now - before > 10; ) {
    await sleep(500)
    ;[before, now] = [now, await busyTime()]
  }
  return new Took((await busyTime()) - start)
}

const unopened = [...names]
let open = ""
await compare({
  name: "taking over 500 changed lines of a 1 MB note, beside opening it",
  // Each call uses up one of the nine names and leaves it in open for the run below.
  bare: () => busyWith(() => workbench.open((open = unopened.shift()!))),
  ours: () =>
    busyWith(async () => {
      await writeFile(workbench.path(open), changed)
      await workbench.text.getByText("Changed:").first().waitFor()
    }),
  limit: 1,
  rounds,
})
await workbench.dispose()
