/*
 * Measures the time from process start to a note ready for typing, as a ratio to a bare browser
 * start. One workspace is prepared and reused by every round, while the steps on the way are
 * collected for the medians printed at the end.
 */
import {BareBrowser} from "../../testing/bare-browser"
import {compare, median, Took} from "../../testing/bench"
import {NOTE_READY, startUntilNote} from "../../testing/startup-log"
import {startWorkbench} from "../../testing/workbench"

const note = "# A note\n\nwith some text.\n"
const files = Object.fromEntries(
  Array.from({length: 1000}, (_, index) => [`folder ${index % 20}/note ${index}.md`, note]),
)

const bare = await BareBrowser.prepare()
const workbench = await startWorkbench({files: {...files, "today.md": note}})
// Opened before quitting, so that the measured starts have a note to bring back.
await workbench.open("today.md")
await workbench.quit()

/** The way to the note: when each step was reached, in every round. */
const steps = new Map<string, number[]>()

await compare({
  name: "from the process to a note ready for typing, in a workspace of 1,000 files, against the bare browser",
  async ours() {
    const reached = await startUntilNote(workbench.home)
    for (const [step, time] of reached) steps.set(step, [...(steps.get(step) ?? []), time])
    return new Took(reached.get(NOTE_READY)!)
  },
  bare: () => bare.start(),
  after: () => bare.stop(),
  limit: 3,
  rounds: 7,
})
for (const [step, times] of steps) console.log(`${median(times).toFixed(0).padStart(8)} ms  ${step}`)
await bare.dispose()
await workbench.dispose()
