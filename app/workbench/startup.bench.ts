import {BareBrowser} from "../../testing/bareBrowser"
import {compare} from "../../testing/bench"
import {startWorkbench} from "../../testing/workbench"

const note = "# A note\n\nwith some text.\n"
const files = Object.fromEntries(
  Array.from({length: 1000}, (_, index) => [`folder ${index % 40}/note ${index}.md`, note]),
)

const bare = await BareBrowser.prepare(["--headless"])
const workbench = await startWorkbench({files: {...files, "today.md": note}})
await workbench.open("today.md")
await workbench.quit()

await compare({
  name: "from the process to a note ready for typing, in a workspace of 1,000 files, against the bare browser",
  ours: async () => {
    await workbench.start()
    await workbench.page.waitForSelector(".editor-area:not([inert]) .cm-content")
  },
  bare: () => bare.start(),
  after: () => Promise.all([workbench.quit(), bare.stop()]),
  limit: 3,
  rounds: 7,
})
await bare.dispose()
await workbench.dispose()
