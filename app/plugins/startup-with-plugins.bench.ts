/*
 * Measures what twenty installed plugins add to the time from starting the process to a note ready
 * for typing. Two workbenches get the same note, and one of them also gets twenty renamed copies
 * of the sample plugin. Both are then left closed, with the note opened last, so that the timed
 * starts need nothing but their home folders.
 */
import {cp, readFile, writeFile} from "node:fs/promises"
import {join} from "node:path"
import {packPlugin, writeChecksums} from "../../scripts/pack-plugin.mjs"
import {compare, Took} from "../../testing/bench"
import {NOTE_READY, startUntilNote} from "../../testing/startup-log"
import {startWorkbench} from "../../testing/workbench"

const ids = Array.from({length: 20}, (_, index) => `sample-${index}`)
const note = {files: {"today.md": "# A note\n\nwith some text.\n"}}

const without = await startWorkbench(note)
const with20 = await startWorkbench(note)

const original = join(with20.home, "sample-plugin")
await packPlugin("testing/sample-plugin", original)
for (const id of ids) {
  const folder = join(with20.application.userData, "remote-plugins", id)
  await cp(original, folder, {recursive: true})
  const manifest = JSON.parse(await readFile(join(folder, "manifest.json"), "utf8"))
  await writeFile(join(folder, "manifest.json"), JSON.stringify({...manifest, id, enabledByDefault: true}))
  const script = await readFile(join(folder, "plugin.js"), "utf8")
  // loadEntry looks for a global named after the plugin's id, so the id has to change in the
  // script as well as in the manifest.
  await writeFile(join(folder, "plugin.js"), script.replaceAll("sample-plugin", id))
  // Comes after both rewrites, so that the checksums cover the changed files.
  writeChecksums(folder)
}
await with20.quit()
await with20.start()
// Counted from zero: this is the twentieth button, so all the copies are up.
await with20.page.locator(".status-bar button").nth(19).waitFor()
for (const workbench of [without, with20]) {
  await workbench.open("today.md")
  await workbench.quit()
}

const start = async (home: string) => new Took((await startUntilNote(home)).get(NOTE_READY)!)
await compare({
  name: "from the process to a note ready for typing, with 20 plugins, against none",
  ours: () => start(with20.home),
  bare: () => start(without.home),
  limit: 1.1,
  rounds: 7,
})
await without.dispose()
await with20.dispose()
