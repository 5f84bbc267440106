import {readFile} from "node:fs/promises"
import {join} from "node:path"
import {spawnApplication} from "../../testing/application"
import {BareBrowser, showsWindows} from "../../testing/bare-browser"
import {compare, Took} from "../../testing/bench"
import {startWorkbench} from "../../testing/workbench"

const note = "# A note\n\nwith some text.\n"
const files = Object.fromEntries(
  Array.from({length: 1000}, (_, index) => [`folder ${index % 20}/note ${index}.md`, note]),
)

const bare = await BareBrowser.prepare()
const workbench = await startWorkbench({files: {...files, "today.md": note}})
await workbench.open("today.md")
await workbench.quit()

const log = join(workbench.application.userData, "logs/folivant.log")
const shownNotes = async () =>
  (await readFile(log, "utf8"))
    .split("\n")
    .filter(line => line.includes('"editor.open.complete"'))
    .map(line => Date.parse(JSON.parse(line).time))

await compare({
  name: "from the process to a note ready for typing, in a workspace of 1,000 files, against the bare browser",
  async ours() {
    const before = (await shownNotes()).length
    const application = await spawnApplication({home: workbench.home, isHeaded: showsWindows})
    const shown = await application.until(async () => (await shownNotes())[before])
    await application.stop()
    return new Took(shown - application.startedAt)
  },
  bare: () => bare.start(),
  after: () => bare.stop(),
  limit: 3,
  rounds: 7,
})
await bare.dispose()
await workbench.dispose()
