import {readFile} from "node:fs/promises"
import {join} from "node:path"
import {spawnApplication} from "../../testing/application"
import {BareBrowser, showsWindows} from "../../testing/bare-browser"
import {compare, median, Took} from "../../testing/bench"
import {startWorkbench} from "../../testing/workbench"

const note = "# A note\n\nwith some text.\n"
const files = Object.fromEntries(
  Array.from({length: 1000}, (_, index) => [`folder ${index % 20}/note ${index}.md`, note]),
)

const bare = await BareBrowser.prepare()
const workbench = await startWorkbench({files: {...files, "today.md": note}})
await workbench.open("today.md")
await workbench.quit()

interface LogEntry {
  time: string
  event: string
  pid: number
  stage?: string
}

const log = join(workbench.application.userData, "logs/folivant.log")
const readLog = async (pid?: number) =>
  (await readFile(log, "utf8"))
    .split("\n")
    .filter(Boolean)
    .map(line => JSON.parse(line) as LogEntry)
    .filter(entry => entry.pid === pid)

/** The way to the note: when each step was reached, in milliseconds from the process's start, in every round. */
const steps = new Map<string, number[]>()
const stepOf = ({event, stage}: LogEntry) =>
  event.startsWith("startup.") ? stage : event.match(/^(workspace|editor)\.open\.(start|complete)$/)?.[0]

await compare({
  name: "from the process to a note ready for typing, in a workspace of 1,000 files, against the bare browser",
  async ours() {
    const application = await spawnApplication({home: workbench.home, isHeaded: showsWindows})
    const {process, startedAt} = application
    const entries = await application.until(async () => {
      const entries = await readLog(process.pid)
      return entries.some(({event}) => event === "editor.open.complete") && entries
    })
    await application.stop()
    for (const entry of entries) {
      const step = stepOf(entry)
      if (step) steps.set(step, [...(steps.get(step) ?? []), Date.parse(entry.time) - startedAt])
    }
    return new Took(steps.get("editor.open.complete")!.at(-1)!)
  },
  bare: () => bare.start(),
  after: () => bare.stop(),
  limit: 3,
  rounds: 7,
})
for (const [step, times] of steps) console.log(`${median(times).toFixed(0).padStart(8)} ms  ${step}`)
await bare.dispose()
await workbench.dispose()
