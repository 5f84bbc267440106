/*
 * Runs the task file with the documents API on a page host, and compares `Agenda.md` on disk with
 * what the boards were told to write. Each `openBoard` stands for one more window, with its own
 * page, API and `agenda`, while the host from `beforeEach` is common to them. What the tests put
 * in the way are deletion, simultaneous writers, a path that can't be written, a tab's conflict
 * and a task that has moved.
 */
import {existsSync, readFileSync, rmSync, writeFileSync} from "node:fs"
import {mkdir, rename, writeFile} from "node:fs/promises"
import {beforeEach, expect, it, vi} from "vitest"
import {createDocumentsApi, DocumentLifecycle, fsApi} from "../../app/services"
import {eventually} from "../../testing/eventually"
import {startPageHost} from "../../testing/page-host"
import {addTask, readTasks, setDone} from "./tasks"

let host: ReturnType<typeof startPageHost>
let path: string

/** The board of another window. */
async function openBoard() {
  const page = host.openPage()
  Object.assign(globalThis, {desktopBridge: page})
  const documentsApi = createDocumentsApi(() => page as never)
  const documentLifecycle = new DocumentLifecycle(documentsApi)
  const initialNotesApi = {get: async () => host.folder}
  Object.assign(globalThis, {
    FolivantPluginHost: {desktop: {documentsApi, documentLifecycle, initialNotesApi, fsApi}},
  })
  // The module makes its `agenda` once, on loading: without the reset a second window would get
  // the first one's. The globals must be set by now, as `host.ts` reads them when it is imported.
  vi.resetModules()
  const {agenda} = await import("./task-file")
  return {agenda, documentsApi, add: (words: string) => agenda.change(text => addTask(text, words), "en")}
}

beforeEach(() => {
  host = startPageHost()
  path = host.path("Agenda.md")
})

const onDisk = () => readFileSync(path, "utf8")

it("is made with the first task, and again when it was deleted", async () => {
  const {agenda, add} = await openBoard()
  await agenda.sync()
  expect(existsSync(path)).toBe(false)
  await Promise.all([add("one"), add("two")])
  expect(onDisk()).toBe("- [ ] one\n- [ ] two\n")
  // The board still has the text, so the file that it makes again holds the old tasks too.
  rmSync(path)
  await add("three")
  expect(onDisk()).toBe("- [ ] one\n- [ ] two\n- [ ] three\n")
})

it("keeps what windows and other programs write at the same time", async () => {
  const boards = [await openBoard(), await openBoard()]
  const entered: string[] = []
  for (let round = 0; round < 40; round++) {
    const work = boards.map(({add}, window) => {
      entered.push(`${round} in ${window}`)
      return add(`${round} in ${window}`)
    })
    if (round % 3 === 0) {
      entered.push(`${round} elsewhere`)
      writeFileSync(path, `- [ ] ${round} elsewhere\n${existsSync(path) ? onDisk() : ""}`)
    }
    // Rounds 0, 4, 8 and so on aren't waited for, so their saves can overlap with those of the
    // next round.
    if (round % 4) await Promise.all(work)
  }
  await Promise.all(boards.map(({agenda}) => agenda.sync()))
  // Who writes first is open, so the order doesn't count; a lost or doubled entry still shows.
  expect(
    readTasks(onDisk(), "")
      .map(({title}) => title)
      .sort(),
  ).toEqual(entered.sort())
  expect(boards.map(({agenda}) => agenda.state.failure)).toEqual(["", ""])
  // A window may hear of the other's last save only after its own work is done.
  await eventually(() => expect(boards.map(({agenda}) => agenda.state.text)).toEqual([onDisk(), onDisk()]))
})

it("keeps what can't be saved, and saves it once it can", async () => {
  await writeFile(path, "- [ ] one\n")
  const {agenda, add} = await openBoard()
  await agenda.sync()
  await rename(path, `${path}.away`)
  // A folder under the file's name makes saving fail.
  await mkdir(path)
  await add("two")
  expect(agenda.state.failure).not.toBe("")
  expect(agenda.state.text).toContain("two")
  rmSync(path, {recursive: true})
  await rename(`${path}.away`, path)
  // This change takes the waiting one along, in the order in which they were made.
  await add("three")
  expect(onDisk()).toBe("- [ ] one\n- [ ] two\n- [ ] three\n")
  expect(agenda.state.failure).toBe("")
})

it("leaves the edits of a tab to its conflict, and adds its own when that is settled", async () => {
  await writeFile(path, "- [ ] one\n")
  const {agenda, add, documentsApi} = await openBoard()
  await agenda.sync()
  const {documentId, revision, pathEpoch, leaseEpoch} = await documentsApi.open(path)
  const edit = {documentId, baseRevision: revision, pathEpoch, leaseEpoch, operationId: "tab"}
  // Plays the tab: an edit of the same document that isn't saved. Together with the outside write
  // below it makes a conflict.
  await documentsApi.edit({...edit, content: "- [ ] one\n\nin the tab"})
  writeFileSync(path, "- [ ] one, elsewhere\n")
  await host.documentService.refresh(path)
  await add("two")
  // The board neither overwrites the disk nor drops the tab's text; "two" waits in its queue.
  expect(agenda.state).toMatchObject({isShared: true, failure: expect.stringMatching(/./)})
  expect((await documentsApi.versions(documentId)).current).toContain("in the tab")
  await documentsApi.discard(documentId, {skipConfirm: true})
  // No new change is needed, since syncing writes what still waits.
  await agenda.sync()
  expect(onDisk()).toBe("- [ ] one, elsewhere\n- [ ] two\n")
})

it("ticks a task that another program has moved", async () => {
  await writeFile(path, "- [ ] one\n- [ ] two\n")
  const {agenda} = await openBoard()
  await agenda.sync()
  // Read before the heading pushes the task two lines down, so the tick has to find it by more
  // than its line.
  const [, two] = readTasks(agenda.state.text, "")
  writeFileSync(path, "# Today\n\n- [ ] one\n- [ ] two\n")
  await agenda.change(text => setDone(text, two!, true), "en")
  expect(onDisk()).toBe("# Today\n\n- [ ] one\n- [x] two\n")
})
