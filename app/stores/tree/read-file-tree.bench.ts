/*
 * Times how long a window takes to read a large workspace into its tree, against bare `readdir`
 * and `stat` calls on the same folder. The steps run from top to bottom: notes are written to a
 * temporary folder, the application starts, both ways are compared, and then the application stops
 * and the folder is removed.
 */
import {mkdir, mkdtemp, readdir, rm, stat, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import type {WindowTools} from "../../../dev/window/main"
import {startApplication} from "../../../testing/application"
import {compare} from "../../../testing/bench"

const page = "dev/window/index.html"

const folder = await mkdtemp(join(tmpdir(), "folivant-tree-"))
for (let part = 0; part < 250; part++) {
  const path = join(folder, `Area ${part % 10}`, `Topic ${part}`)
  await mkdir(path, {recursive: true})
  await Promise.all(Array.from({length: 20}, (_, n) => writeFile(join(path, `Note ${n}.md`), "# Note\n")))
}

const application = await startApplication({environment: {FOLIVANT_APP_PAGE: page}})
const window = await application.page(page)
await window.waitForSelector("body[data-ready]")

const inWindow = async () => {
  const count = await window.evaluate(async path => {
    const {buildWorkspaceTree} = (globalThis as unknown as {folivant: WindowTools}).folivant
    const tree = await buildWorkspaceTree(path)
    return [...tree.getRoot().children].reduce((sum, area) => sum + area.children.length, 0)
  }, folder)
  // Ten areas of 25 topics each; an empty or partial tree would make the measured time
  // meaningless.
  if (count !== 250) throw new Error(`The tree holds ${count} folders`)
}

await compare({
  name: "a workspace of 5,000 files, read into the window's tree",
  ours: inWindow,
  bare: async () => {
    const entries = await readdir(folder, {recursive: true})
    await Promise.all(entries.map(entry => stat(join(folder, entry))))
  },
  limit: 3,
})
await application.stop()
await rm(folder, {recursive: true})
