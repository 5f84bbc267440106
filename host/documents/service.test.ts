/*
 * Drives the document service through editing, window handling, saving, outside changes, links and
 * moves, with real files in a temporary folder. Helpers build edit requests from a document's
 * current state, so a test overrides only the field it wants to be stale or repeated. The service
 * gets a fresh coordinator, a callback that collects its notices, and a write function that first
 * waits for a replaceable hook. With that hook a test can stop a save just before it touches the
 * disk and let other things happen meanwhile.
 */
import {existsSync, statSync} from "node:fs"
import {link, mkdir, mkdtemp, readdir, readFile, rename, rm, symlink, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {afterEach, beforeEach, describe, expect, it} from "vitest"
import {type ChangeBatch, isDocumentDirty, type SentDocumentState} from "../../packages/core"
import {eventually} from "../../testing/eventually"
import {writeExistingDocument} from "./safe-write"
import {DocumentService} from "./service"
import {WriteCoordinator} from "./write-coordinator"

/**
 * Ids of two windows. A document's `writerId` names the window that may edit and save it.
 */
const [one, two] = [1, 2]

let folder: string
let service: DocumentService
let notices: SentDocumentState[]
/**
 * Awaited before an existing file is replaced. A save that creates its file goes another way and
 * doesn't pass here.
 */
let beforeWrite: () => Promise<void>
/**
 * Never reset, so an operation ID repeats only where a test passes its own.
 */
let operation = 0

const at = (name: string) => join(folder, name)
const onDisk = (name: string) => readFile(at(name), "utf8")
const current = (documentId: string) => service.list().find(state => state.documentId === documentId)!

/**
 * Takes revision, epochs and writer from the current state, so the request is valid unless
 * `changes` overrides a field. The writer can't be overridden that way: edits are always sent as
 * the document's own window.
 */
function edit(documentId: string, batches: ChangeBatch[], changes: object = {}) {
  const {revision, pathEpoch, leaseEpoch, writerId} = current(documentId)
  const request = {
    documentId,
    operationId: `${++operation}`,
    baseRevision: revision,
    pathEpoch,
    leaseEpoch,
    batches,
  }
  return service.patch({...request, ...changes}, writerId!)
}
/**
 * Inserts at position 0, before a byte order mark too, so later insertions come first: typing "1"
 * and then "2" gives "21…".
 */
const type = (documentId: string, insert: string) => edit(documentId, [[{from: 0, to: 0, insert}]])

/** Lets the next save begin and holds it back until `release`. */
function holdSave(documentId: string) {
  let release = () => {}
  // Resolves only when the save has reached its write and so has already taken the text that it
  // will store. `save` is declared after the hook that uses it, which works because the write
  // starts after `service.save` has returned. The hook stays set, but once released it lets later
  // writes pass.
  return new Promise<{save: Promise<unknown>; release(): void}>(begun => {
    const held = new Promise<void>(resolve => (release = resolve))
    beforeWrite = () => {
      begun({save, release})
      return held
    }
    const save = service.save(documentId, one)
  })
}

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "folivant-documents-"))
  notices = []
  // The hook is a module variable, so one that a test has set would otherwise hold back writes of
  // the next test.
  beforeWrite = async () => {}
  service = new DocumentService(
    new WriteCoordinator(),
    state => notices.push(state),
    async (...write) => {
      // The hook comes before the replacement, so the file still has its old text while a save is
      // held.
      await beforeWrite()
      await writeExistingDocument(...write)
    },
  )
  // The byte order mark is part of the content and takes position 0; "alpha" begins at position 1.
  await writeFile(at("a.md"), "\uFEFFalpha\r\n")
})
afterEach(() => rm(folder, {recursive: true, force: true}))

describe("editing", () => {
  it("applies a request once and leaves the sender out of its notice", async () => {
    const {documentId, content} = await service.open(at("a.md"), one)
    expect(content).toBe("\uFEFFalpha\r\n")
    // A fixed ID and base revision make the calls below true repetitions; by default each edit
    // would get a new ID and the current revision.
    const request = {operationId: "x", baseRevision: 0}
    expect(edit(documentId, [[{from: 1, to: 2, insert: "A"}]], request)).toMatchObject({revision: 1})
    expect(notices).toEqual([])
    // The repetition gets the same answer, revision 1, and isn't applied again, though its base
    // revision is outdated by now.
    expect(edit(documentId, [[{from: 1, to: 2, insert: "A"}]], request)).toMatchObject({revision: 1})
    // The same ID with another change is no repetition and must not be answered as one.
    expect(() => edit(documentId, [[{from: 1, to: 2, insert: "B"}]], request)).toThrow("Operation ID reused")
    expect(current(documentId).content).toBe("\uFEFFAlpha\r\n")
  })

  it("answers a late repetition with the newer text", async () => {
    const {documentId} = await service.open(at("a.md"), one)
    const request = {operationId: "x", baseRevision: 0}
    // Deletes the byte order mark. The answer carries no content, as the sender can work out the
    // text from its own edit.
    const first = edit(documentId, [[{from: 0, to: 1, insert: ""}]], request)
    expect(first).not.toHaveProperty("content")
    type(documentId, "»")
    // The document has moved on to revision 2 since, so the answer to the repetition includes the
    // current text with the later "»" in it.
    expect(edit(documentId, [[{from: 0, to: 1, insert: ""}]], request).content).toBe("»alpha\r\n")
  })

  it("refuses edits that are stale, frozen or another window's", async () => {
    const {documentId} = await service.open(at("a.md"), one)
    type(documentId, "1")
    // The batches are empty, so nothing but the outdated revision or epoch can be the reason for
    // the refusal.
    for (const stale of [{baseRevision: 0}, {pathEpoch: 1}, {leaseEpoch: 2}])
      expect(() => edit(documentId, [], stale)).toThrow("Stale or frozen")
    service.freeze(one, true)
    // The request is up to date here; it is refused because its window is frozen.
    expect(() => type(documentId, "2")).toThrow("Stale or frozen")
    await expect(service.save(documentId, two)).rejects.toThrow("read-only in this window")
    expect(current(documentId)).toMatchObject({revision: 1, content: "1\uFEFFalpha\r\n"})
  })
})

describe("windows", () => {
  it("gives each window its own document and counts its openings", async () => {
    const first = await service.open(at("a.md"), one)
    const second = await service.open(at("a.md"), two)
    expect(second.documentId).not.toBe(first.documentId)
    // The second opening in a window returns the same document and counts, so it takes two
    // releases before the document leaves the list.
    expect(await service.open(at("a.md"), one)).toMatchObject({documentId: first.documentId, writerId: one})
    await service.release(first.documentId, one)
    expect(service.list(one)).toHaveLength(1)
    await service.release(first.documentId, one)
    expect(service.list(one)).toHaveLength(0)
  })

  it("shows in every window what one of them has saved", async () => {
    const [first, second] = [await service.open(at("a.md"), one), await service.open(at("a.md"), two)]
    type(first.documentId, "first ")
    await service.save(first.documentId, one)
    const text = "first \uFEFFalpha\r\n"
    // The second window had nothing unsaved, so it takes over the saved text as a revision of its
    // own, which counts as persisted at once.
    expect(current(second.documentId)).toMatchObject({content: text, revision: 1, persistedRevision: 1})

    // Now both windows have unsaved text. When the second saves, the first can't follow without
    // losing "also ", so it keeps its text, turns to conflict and offers the new file text as the
    // disk version.
    type(first.documentId, "also ")
    type(second.documentId, "second ")
    await service.save(second.documentId, two)
    expect(current(first.documentId)).toMatchObject({content: `also ${text}`, resourceState: "conflict"})
    expect(service.versions(first.documentId, one).disk).toBe(`second ${text}`)
  })

  it("keeps the unsaved text of a window that vanished for the next one", async () => {
    const {documentId} = await service.open(at("a.md"), one)
    type(documentId, "draft ")
    await expect(service.release(documentId, one)).rejects.toThrow("Unsaved document cannot be released")
    // Unlike a release, a disconnect can't be refused: the window is gone, and the document stays
    // without one.
    service.disconnect(one)
    // The same document passes to the new window. Revision 1 over persisted revision 0 shows that
    // the draft is still unsaved.
    expect(await service.open(at("a.md"), two)).toMatchObject({
      documentId,
      writerId: two,
      revision: 1,
      persistedRevision: 0,
      content: "draft \uFEFFalpha\r\n",
    })
  })

  it("keeps edits out of what a window opens while it is prepared", async () => {
    await writeFile(at("b.md"), "beta")
    const {documentId} = await service.open(at("a.md"), one)
    service.freeze(one, true)
    // Freezing holds for the window, not just for the documents that it has at that moment, so one
    // opened later is frozen as well.
    const late = await service.open(at("b.md"), one)
    expect(() => type(late.documentId, "x")).toThrow("Stale or frozen")
    // Sealing requires that everything in the window is frozen and saved, so this would throw if
    // the late document had been left out.
    service.seal(one)
    service.unseal(one)
    service.freeze(one, false)
    for (const id of [documentId, late.documentId]) expect(current(id).frozen).toBe(false)
  })

  it("seals only what is frozen and saved", async () => {
    const {documentId} = await service.open(at("a.md"), one)
    type(documentId, "1")
    service.freeze(one, true)
    // Being frozen isn't enough: revision 1 isn't saved yet. Saving is still allowed in a frozen
    // window, which is how it gets ready.
    expect(() => service.seal(one)).toThrow("Document changed after preparation")
    await service.save(documentId, one)
    service.seal(one)
    await expect(service.open(at("a.md"), one)).rejects.toThrow("Window is closing")
    // Has no effect while the window is sealed. Only after `unseal` does the same call free the
    // documents.
    service.freeze(one, false)
    expect(current(documentId).frozen).toBe(true)
    service.unseal(one)
    service.freeze(one, false)
    // Needs no assertion: the edit throws if the document is still frozen.
    type(documentId, "2")
  })
})

describe("saving", () => {
  it("saves the text that it began with and leaves later edits unsaved", async () => {
    const {documentId} = await service.open(at("a.md"), one)
    type(documentId, "1")
    // From here the save holds revision 1 with the text "1…", so the edit below can't get into the
    // file.
    const {save, release} = await holdSave(documentId)
    type(documentId, "2")
    release()
    // The result names the revision that was written, while its snapshot shows the state at the
    // end: revision 2, of which 1 is persisted.
    expect(await save).toMatchObject({
      status: "saved",
      revision: 1,
      snapshot: {revision: 2, persistedRevision: 1},
    })
    expect(await onDisk("a.md")).toBe("1\uFEFFalpha\r\n")
  })

  it("never takes back what was reported as saved when edits are discarded during a save", async () => {
    const {documentId} = await service.open(at("a.md"), one)
    type(documentId, "1")
    const {save, release} = await holdSave(documentId)
    type(documentId, "2")
    // Not awaited yet, because a discard waits for running saves, and this one can't write before
    // `release`.
    const discard = service.discard(documentId, one)
    release()
    await Promise.all([save, discard])
    // The save stores "1…" as revision 1. The discard then drops "2" by returning to that text,
    // not to the one from before the save, and counts it as a new revision, 3, that is persisted
    // already.
    expect(current(documentId)).toMatchObject({
      revision: 3,
      persistedRevision: 3,
      content: "1\uFEFFalpha\r\n",
    })
    const persisted = notices.map(({persistedRevision}) => persistedRevision)
    // No notice may show a lower persisted revision than an earlier one. `toSorted` returns a
    // copy, so the list is compared with its sorted form and not with itself.
    expect(persisted).toEqual(persisted.toSorted((a, b) => a - b))
  })

  it("creates a new file with its first words, but not over another", async () => {
    const create = {createOnSave: true}
    const {documentId} = await service.open(at("new.md"), one, create)
    // A new document with nothing but white space counts as unchanged, and no file is made for it.
    expect(await service.save(documentId, one)).toMatchObject({status: "unchanged"})
    await expect(onDisk("new.md")).rejects.toThrow("ENOENT")
    type(documentId, "first")
    expect(await service.save(documentId, one)).toMatchObject({status: "saved"})
    expect(await onDisk("new.md")).toBe("first")

    const other = await service.open(at("taken.md"), one, create)
    type(other.documentId, "mine")
    // The name is taken after the document was opened and before its first save. Exclusive
    // creation fails, and the other program's text becomes the disk version of the conflict.
    await writeFile(at("taken.md"), "theirs")
    expect(await service.save(other.documentId, one)).toMatchObject({status: "conflict"})
    expect(service.versions(other.documentId, one)).toEqual({disk: "theirs", current: "mine"})
  })

  it("goes on under another name, one that is taken only when the user gives that file up", async () => {
    const {documentId} = await service.open(at("a.md"), one)
    // Save As demands a frozen document, so that no edit falls between the old path and the new
    // one.
    await expect(service.saveAs(documentId, one, at("b.md"))).rejects.toThrow(
      "Prepare document before Save As",
    )
    service.freeze(one, true)
    // The document's own file is in the way like any other. The failed attempt leaves the path
    // epoch alone, so the next one raises it from 0 to 1.
    await expect(service.saveAs(documentId, one, at("a.md"))).rejects.toMatchObject({code: "EEXIST"})
    expect(await service.saveAs(documentId, one, at("b.md"))).toMatchObject({pathEpoch: 1})
    // The expected path is derived from the document's current one, so both have the same
    // notation.
    expect(notices.at(-1)!.previousPath).toBe(current(documentId).path.replace("b.md", "a.md"))
    await writeFile(at("c.md"), "given up")
    // The last argument permits replacing `c.md`. The file left behind, `b.md`, keeps its text, so
    // both hold the same afterwards.
    expect(await service.saveAs(documentId, one, at("c.md"), true)).toMatchObject({pathEpoch: 2})
    expect(await onDisk("c.md")).toBe(await onDisk("b.md"))
  })
})

describe("other programs", () => {
  it("follows a changed file also when the user has taken back what was unsaved", async () => {
    const {documentId} = await service.open(at("a.md"), one)
    type(documentId, "x")
    // Takes the "x" back. The document is at revision 2 with 0 persisted, yet its text equals the
    // one last read from disk, so nothing is lost by following the file.
    edit(documentId, [[{from: 0, to: 1, insert: ""}]])
    await writeFile(at("a.md"), "from outside")
    await service.refresh(at("a.md"))
    expect(service.list()).toMatchObject([{content: "from outside", resourceState: "present"}])
    // The save may be the first to see the change.
    type(documentId, "x")
    edit(documentId, [[{from: 0, to: 1, insert: ""}]])
    await writeFile(at("a.md"), "once more")
    // The write finds a text that it didn't expect and reports a conflict. As the document's text
    // equals what it last knew of the disk, the save adopts the new file text and answers
    // "unchanged".
    expect(await service.save(documentId, one)).toMatchObject({status: "unchanged"})
    expect(service.list()).toMatchObject([{content: "once more", resourceState: "present"}])
    expect(isDocumentDirty(current(documentId))).toBe(false)
  })

  it("has saved what another program has written in the same words", async () => {
    const {documentId} = await service.open(at("a.md"), one)
    // The match may be noticed by a refresh or by the save itself. Each round adds an "x", so the
    // second begins with a text that is unsaved again.
    for (const look of [() => service.refresh(folder), () => service.save(documentId, one)]) {
      type(documentId, "x")
      // The file no longer holds the text that the save expects. It is no conflict, since the
      // write compares with the new text before it compares with the expected one.
      await writeFile(at("a.md"), current(documentId).content)
      await look()
      expect(current(documentId).resourceState).toBe("present")
      expect(isDocumentDirty(current(documentId))).toBe(false)
    }
  })

  it("only reads a file that is no UTF-8 text, until another program has made it one", async () => {
    // In Latin-1 "ö" and "ß" are single bytes that don't form valid UTF-8, so decoding loses them.
    await writeFile(at("latin.txt"), "Größe", "latin1")
    const {documentId, isLossy} = await service.open(at("latin.txt"), one)
    expect(isLossy).toBe(true)
    expect(() => type(documentId, "x")).toThrow("not UTF-8")
    // No edit was accepted, so there is nothing to save, and the original bytes stay.
    expect(await service.save(documentId, one)).toMatchObject({status: "unchanged"})
    expect(await readFile(at("latin.txt"), "latin1")).toBe("Größe")
    // Now written as UTF-8, Node's default. The refresh has to lift the lossy mark along with
    // taking the text, or the edit below would throw.
    await writeFile(at("latin.txt"), "Größe")
    await service.refresh(folder)
    type(documentId, "x")
    expect(await service.save(documentId, one)).toMatchObject({status: "saved"})
    expect(await onDisk("latin.txt")).toBe("xGröße")
  })

  it("knows UTF-16 without a byte order mark from a text with a stray zero", async () => {
    const utf16 = (text: string) => Buffer.from(text, "utf16le")
    // The first six are UTF-16 and must count as lossy; `swap16` makes some of them big-endian.
    // Counting zero bytes isn't enough: "你好\n" has just one, from the line break, and "你好世界" has
    // none, while all its bytes are below 0x80 and so pass as UTF-8. The last four are valid
    // UTF-8, in part with stray zeros, and must stay editable.
    const cases: [bytes: Buffer, isLossy?: true][] = [
      [utf16("hi\n"), true],
      [utf16("Notes on the city 上海 and its harbour\r\n").swap16(), true],
      [utf16("你好\n"), true],
      [utf16("第一\n").swap16(), true],
      [utf16("你好世界"), true],
      [utf16("Что было вчера\n".repeat(9)), true],
      [Buffer.from("")],
      [Buffer.from("a\0b\n")],
      [Buffer.from("the last words\0\0\n\0\0\0\0\0")],
      [Buffer.from(`${"text ".repeat(20)}\0s\0`)],
    ]
    for (const [index, [bytes, isLossy]] of cases.entries()) {
      await writeFile(at(`${index}.md`), bytes)
      // For readable text `isLossy` has to be undefined, not false. The index is the message that
      // tells which case failed.
      expect((await service.open(at(`${index}.md`), one)).isLossy, `${index}`).toBe(isLossy)
    }
  })

  it("follows a changed file when nothing is unsaved, else shows the conflict", async () => {
    const {documentId} = await service.open(at("a.md"), one)
    await writeFile(at("a.md"), "beta")
    await service.refresh(folder)
    // Following counts as a new revision that is persisted at once, so the document isn't unsaved
    // afterwards.
    expect(current(documentId)).toMatchObject({content: "beta", revision: 1, persistedRevision: 1})

    type(documentId, "my ")
    await writeFile(at("a.md"), "gamma")
    expect(await service.save(documentId, one)).toMatchObject({status: "conflict"})
    expect(service.versions(documentId, one)).toEqual({disk: "gamma", current: "my beta"})
    // The conflict is already known, so this save is refused before it tries to write: the user
    // has to decide first.
    expect(await service.save(documentId, one)).toMatchObject({status: "conflict"})
    // The user agreed to overwrite "beta", but the file holds "gamma", so even a forced save is
    // refused.
    expect(await service.save(documentId, one, {force: true, expectedDisk: "beta"})).toMatchObject({
      status: "conflict",
    })
    // Without `expectedDisk` a forced save may overwrite the text found at the conflict, "gamma".
    expect(await service.save(documentId, one, {force: true})).toMatchObject({status: "saved"})
    expect(await onDisk("a.md")).toBe("my beta")
  })

  it("goes on with a missing file that is back as it was", async () => {
    const {documentId} = await service.open(at("a.md"), one)
    type(documentId, "new ")
    await rename(at("a.md"), at("away"))
    await service.refresh(at("a.md"))
    expect(current(documentId).resourceState).toBe("missing")
    await rename(at("away"), at("a.md"))
    // The option is needed because the document counts as missing. The file is there again with
    // the last known text, so it is replaced in the normal way and not created.
    expect(await service.save(documentId, one, {recreate: true})).toMatchObject({status: "saved"})
    expect(await onDisk("a.md")).toBe("new \uFEFFalpha\r\n")
  })

  it("gives a file that a watch misses a while to come back", async () => {
    const {documentId} = await service.open(at("a.md"), one)
    await rename(at("a.md"), at("away"))
    await service.refresh(at("a.md"), {mayReturn: true})
    // With `mayReturn` the refresh ends while the document still counts as present; it turns to
    // missing later, if the file stays away.
    expect(current(documentId).resourceState).toBe("present")
    await eventually(() => expect(current(documentId).resourceState).toBe("missing"))
  })

  it("keeps the text of a file that disappears, and can make the file again", async () => {
    const {documentId} = await service.open(at("a.md"), one)
    await rm(at("a.md"))
    await service.refresh(at("a.md"))
    // Nothing was typed, but the text exists nowhere on disk any more, so it counts as unsaved.
    expect(isDocumentDirty(current(documentId))).toBe(true)
    expect(await service.save(documentId, one)).toMatchObject({status: "missing"})
    expect(await service.save(documentId, one, {recreate: true})).toMatchObject({status: "saved"})
    expect(await onDisk("a.md")).toBe("\uFEFFalpha\r\n")
  })

  it("makes a vanished folder again when the user saves, and only then", async () => {
    await mkdir(at("deep/er"), {recursive: true})
    await writeFile(at("deep/er/b.md"), "beta")
    const {documentId} = await service.open(at("deep/er/b.md"), one)
    type(documentId, "1")
    await rm(at("deep"), {recursive: true})
    // No refresh came before, so the save itself finds that the file is gone. It must not create
    // folders unasked.
    expect(await service.save(documentId, one)).toMatchObject({status: "missing"})
    await expect(onDisk("deep/er/b.md")).rejects.toThrow("ENOENT")
    expect(await service.save(documentId, one, {recreate: true})).toMatchObject({status: "saved"})
    expect(await onDisk("deep/er/b.md")).toBe("1beta")

    await rm(at("deep"), {recursive: true})
    // A file now stands where the path needs a folder. POSIX systems report that with another
    // error than a missing file, but the document is missing all the same.
    await writeFile(at("deep"), "a file has the folder's name")
    await service.refresh(at("deep"))
    expect(current(documentId)).toMatchObject({resourceState: "missing"})
  })

  it("recognises an open file that another program has replaced", async () => {
    await service.open(at("a.md"), one)
    await writeFile(at("b.md"), "beta")
    // The rename gives `a.md` the inode of the former `b.md`, so the open document has to be
    // recognised by its path.
    await rename(at("b.md"), at("a.md"))
    expect(await service.managed(at("a.md"))).toBe(true)
    // A folder counts as managed when an open document lies in it.
    expect(await service.managed(folder)).toBe(true)
    expect(await service.managed(at("c.md"))).toBe(false)
    // What its file was is another one now, as a new file is that got the number of a deleted one.
    await rename(at("a.md"), at("c.md"))
    expect(await service.managed(at("c.md"))).toBe(false)
  })
})

const memoryDisk = "/dev/shm"
/**
 * The test needs two file systems with different device numbers. The existence check comes first,
 * as `statSync` throws where there is no such folder.
 */
const hasSecondDrive = existsSync(memoryDisk) && statSync(memoryDisk).dev !== statSync(tmpdir()).dev

it.runIf(hasSecondDrive)("makes no file where its drive has been", async () => {
  const drive = await mkdtemp(join(memoryDisk, "folivant-drive-"))
  await writeFile(join(drive, "a.md"), "alpha")
  // The link plays the mounted drive: removing it ejects the drive, and an empty folder of the
  // same name is the mount point that remains.
  await symlink(drive, at("mounted"))
  const {documentId} = await service.open(at("mounted/a.md"), one)
  type(documentId, "1")
  await rm(at("mounted"))
  await mkdir(at("mounted")) // what is left of a drive
  await service.refresh(at("mounted"))
  // Although the user asks for the file to be made again, the nearest existing folder has another
  // device number than the document's file had, so nothing is created.
  expect(await service.save(documentId, one, {recreate: true})).toMatchObject({status: "missing"})
  expect(await readdir(at("mounted"))).toEqual([])
  await rm(at("mounted"), {recursive: true})
  await symlink(drive, at("mounted"))
  await service.refresh(at("mounted"))
  // The refresh has found the file back as it was, so a normal save is enough.
  expect(await service.save(documentId, one)).toMatchObject({status: "saved"})
  expect(await readFile(join(drive, "a.md"), "utf8")).toBe("1alpha")
  // This folder lies outside the one that `afterEach` deletes.
  await rm(drive, {recursive: true})
})

describe("links", () => {
  // Paths relative to the test folder; the added 1 drops the separator.
  const names = () => service.list().map(({path}) => path.slice(folder.length + 1))

  beforeEach(async () => {
    await mkdir(at("notes"))
    await writeFile(at("notes/a.md"), "alpha")
    await symlink(at("notes"), at("linked"))
  })

  it("opens a file once in a window, whatever path leads there, and names it as it was opened", async () => {
    await symlink("a.md", at("notes/link.md"))
    const {documentId, path} = await service.open(at("linked/a.md"), one)
    expect(path).toBe(at("linked/a.md"))
    // One path goes through the real folder, the other through a linked folder and a linked file.
    // Both lead to the open document, which keeps the path that it was opened with.
    for (const other of ["notes/a.md", "linked/link.md"])
      expect(await service.open(at(other), one)).toMatchObject({documentId, path})
    // Another window has a document of its own, so it gets the path that this window used.
    expect((await service.open(at("notes/a.md"), two)).path).toBe(at("notes/a.md"))
    type(documentId, "1")
    // Reading by yet another path returns the window's unsaved text; the file itself still holds
    // "alpha".
    expect(await service.read(at("notes/link.md"), one)).toBe("1alpha")
  })

  it("takes hard links for files of their own", async () => {
    // Both names share one inode, so documents can't be told apart by the file's number alone.
    await link(at("a.md"), at("b.md"))
    const [a, b] = [await service.open(at("a.md"), one), await service.open(at("b.md"), one)]
    expect(b.documentId).not.toBe(a.documentId)
    for (const {documentId} of [a, b]) {
      // Types each document's own name into it, so that the texts show which save reached which
      // file.
      type(documentId, names()[documentId === a.documentId ? 0 : 1]!)
      expect(await service.save(documentId, one)).toMatchObject({status: "saved"})
    }
    // A save renames a new file over one name, which ends the sharing. The other name keeps the
    // old text, so the second save meets no conflict.
    expect([await onDisk("a.md"), await onDisk("b.md")]).toEqual([
      "a.md\uFEFFalpha\r\n",
      "b.md\uFEFFalpha\r\n",
    ])
  })

  it("follows a move below the link by which the file was opened", async () => {
    await mkdir(at("notes/sub"))
    const {documentId} = await service.open(at("linked/a.md"), one)
    const move = (from: string, to: string) =>
      service.relocate(at(from), at(to), () => rename(at(from), at(to)))
    // The move names the real folder, but the document was opened through `linked` and keeps that
    // prefix.
    await move("notes/a.md", "notes/sub/b.md")
    expect(names()).toEqual(["linked/sub/b.md"])
    // Here the move is named through the link, though the folder really lies in `notes`.
    await move("linked/sub", "linked/deep")
    expect(names()).toEqual(["linked/deep/b.md"])
    // Only the link is renamed; the file stays where it is, and the document's path follows the
    // link's new name.
    await move("linked", "other")
    expect(names()).toEqual(["other/deep/b.md"])
    // The file leaves the folder that the link leads to, so no path through the link fits any more
    // and the document takes the real one.
    await move("notes/deep/b.md", "b.md")
    expect(names()).toEqual(["b.md"])
    type(documentId, "1")
    expect(await service.save(documentId, one)).toMatchObject({status: "saved"})
    expect(await onDisk("b.md")).toBe("1alpha")
  })

  it("goes with a link that leads elsewhere or nowhere", async () => {
    await symlink("notes/a.md", at("link.md"))
    const {documentId} = await service.open(at("link.md"), one)
    await rm(at("link.md"))
    // The same path now leads to another file, the `a.md` in the outer folder, and the unedited
    // document follows to its text.
    await symlink("a.md", at("link.md"))
    await service.refresh(at("link.md"))
    expect(current(documentId).content).toBe("\uFEFFalpha\r\n")
    await rm(at("a.md"))
    type(documentId, "1")
    await service.refresh(at("a.md"))
    expect(current(documentId)).toMatchObject({resourceState: "missing"})
    // The link is left without a target. The save makes the file that the link points to and
    // doesn't put one in the link's place.
    expect(await service.save(documentId, one, {recreate: true})).toMatchObject({status: "saved"})
    expect(await onDisk("a.md")).toBe("1\uFEFFalpha\r\n")
  })
})

describe("moving and deleting", () => {
  const move = () => service.relocate(at("notes"), at("archive"), () => rename(at("notes"), at("archive")))

  it("takes documents along with their folder", async () => {
    await mkdir(at("notes"))
    await writeFile(at("notes/b.md"), "beta")
    const {documentId, path} = await service.open(at("notes/b.md"), one)
    type(documentId, "1")
    // A folder can't be moved while a document in it has unsaved text.
    await expect(move()).rejects.toThrow("Prepare and save document")
    await service.save(documentId, one)
    await move()
    expect(notices.at(-1)!).toMatchObject({pathEpoch: 1, previousPath: path})
    // The edit carries the new path epoch, as the helper reads the current state; the save then
    // has to go to the new folder.
    type(documentId, "2")
    expect(await service.save(documentId, one)).toMatchObject({status: "saved"})
    expect(await onDisk("archive/b.md")).toBe("21beta")
  })

  it("lets a window write on whose own operation ended during the move", async () => {
    await mkdir(at("notes"))
    await writeFile(at("notes/b.md"), "beta")
    const {documentId} = await service.open(at("notes/b.md"), one)
    service.freeze(one, true)
    await service.relocate(at("notes"), at("archive"), async () => {
      // The window is unfrozen while the move runs. The move must not restore the frozen state
      // that it found at its start, or the edit at the end would throw.
      service.freeze(one, false)
      await rename(at("notes"), at("archive"))
    })
    expect(notices.at(-1)!).toMatchObject({frozen: false})
    type(documentId, "1")
  })

  it("doesn't bring a deleted file back, but accepts one that was restored", async () => {
    const {documentId} = await service.open(at("a.md"), one)
    // A deletion through the service is remembered for the path, so a save that comes later is
    // refused instead of making the file again.
    await service.deleteResource(at("a.md"), () => rm(at("a.md")))
    type(documentId, "1")
    const result = await service.save(documentId, one)
    expect(result).toMatchObject({status: "missing", message: "Document was deleted; pending save discarded"})
    await service.discard(documentId, one)
    // After the discard the document is no longer unsaved, although its file is still missing.
    expect(isDocumentDirty(current(documentId))).toBe(false)

    await writeFile(at("a.md"), "restored")
    // A file that appears at the deleted path ends the missing state, and the document takes over
    // its text.
    await service.refresh(at("a.md"))
    expect(current(documentId)).toMatchObject({resourceState: "present", content: "restored"})
  })
})
