/*
 * Runs the file API against real files in a temporary folder, together with a real documents
 * service. Calls that change something answer with success or a code, and the tests compare these
 * answers and then look at the disk, since a refusal must also leave the files as they were. The
 * later tests open documents first, to show which paths the API then leaves to the documents
 * service and how an open document follows its file.
 */
import {execFile} from "node:child_process"
import {existsSync} from "node:fs"
import {mkdir, mkdtemp, readdir, readFile, readlink, rm, symlink, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {promisify} from "node:util"
import {afterEach, beforeEach, describe, expect, it, onTestFinished} from "vitest"
import {DocumentService, WriteCoordinator} from "../documents"
import {createFileApi, type FileApi} from "./file-api"

let folder: string
let documents: DocumentService
let files: FileApi

const at = (...names: string[]) => join(folder, ...names)
const text = (...names: string[]) => readFile(at(...names), "utf8")
/**
 * Unless a test names the message, any text will do; the code is what counts.
 */
const failure = (code: string, message = expect.any(String)) =>
  expect.objectContaining({success: false, code, message})
const done = {success: true, data: true}

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "folivant-files-"))
  // Documents and files share this coordinator. All three are made anew for each test, so no open
  // document carries over to the next.
  const writeCoordinator = new WriteCoordinator()
  documents = new DocumentService(writeCoordinator)
  files = createFileApi({documentService: documents, writeCoordinator})
  await mkdir(at("notes"))
  await writeFile(at("notes", "a.md"), "one")
  await writeFile(at("b.md"), "two")
})
afterEach(() => rm(folder, {recursive: true, force: true}))

// isFile and isDirectory speak of a link's target, isSymbolicLink of the entry itself: a link to a
// folder is both, and a dangling one is neither file nor folder. Unlike the calls that write, stat
// and read reject on failure.
it("lists, examines and reads", async () => {
  await symlink("notes", at("link"))
  await symlink("nowhere", at("dangling"))
  const entries = await files.readDir(folder)
  // Sorted because the system promises no order for a folder's entries.
  expect(entries.sort((one, other) => one.name.localeCompare(other.name))).toEqual([
    {name: "b.md", isFile: true, isDirectory: false, isSymbolicLink: false},
    {name: "dangling", isFile: false, isDirectory: false, isSymbolicLink: true},
    {name: "link", isFile: false, isDirectory: true, isSymbolicLink: true},
    {name: "notes", isFile: false, isDirectory: true, isSymbolicLink: false},
  ])
  expect(await files.stat(at("link"))).toMatchObject({isDirectory: true, isSymbolicLink: true})
  expect((await files.stat(at("b.md"))).mtime).toBeInstanceOf(Date)
  await expect(files.stat(at("dangling"))).rejects.toThrow("ENOENT")
  await expect(files.read(at("none.md"))).rejects.toThrow("ENOENT")
})

it("writes, creates, makes folders and removes", async () => {
  expect(await files.write(at("new.md"), "text")).toEqual(done)
  // These three bytes are the euro sign in UTF-8, so the next line shows that they were written
  // unchanged.
  expect(await files.writeBinary(at("b.md"), new Uint8Array([226, 130, 172]))).toEqual(done)
  expect(await text("b.md")).toBe("€")
  expect(await files.create(at("new.md"), "other")).toEqual(failure("EEXIST"))
  expect(await text("new.md")).toBe("text")
  // The third argument is the text that the caller believes to be in the file. It holds "text",
  // not "old", so nothing is written; the next call names the right one and goes through.
  expect(await files.writeExisting(at("new.md"), "next", "old")).toEqual(failure("ECONFLICT"))
  expect(await files.writeExisting(at("new.md"), "next", "text")).toEqual(done)
  // Fails because x is missing too; recursive makes both.
  expect(await files.mkdir(at("x", "y"))).toEqual(failure("ENOENT"))
  expect(await files.mkdir(at("x", "y"), {recursive: true})).toEqual(done)
  expect(await files.remove(at("new.md"))).toEqual(done)
  expect(await files.removeDir(at("x"))).toEqual(done)
  expect((await readdir(folder)).sort()).toEqual(["b.md", "notes"])
})

it("makes a deleted folder usable again", async () => {
  await files.removeDir(at("notes"))
  // Writing doesn't bring the deleted folder back. It takes an explicit mkdir before the same path
  // accepts a file again.
  expect(await files.write(at("notes", "late.md"), "x")).toMatchObject({success: false})
  await files.mkdir(at("notes"))
  expect(await files.write(at("notes", "late.md"), "x")).toEqual(done)
})

it("copies files and folders", async () => {
  await symlink("a.md", at("notes", "link.md"))
  expect(await files.cp(at("notes"), at("copy"))).toEqual(done)
  expect(await text("copy", "a.md")).toBe("one")
  // The link is copied as a link with its relative target, so in the copy it leads to the copy's
  // own a.md.
  expect(await readlink(at("copy", "link.md"))).toBe("a.md")
  expect(await files.cp(at("b.md"), at("copy", "a.md"), {overwrite: false})).toEqual(failure("EEXIST"))
  // With overwrite off, an existing folder is refused as a whole instead of being merged into.
  expect(await files.cp(at("notes"), at("copy"), {overwrite: false})).toEqual(failure("EEXIST"))
  expect(await text("copy", "a.md")).toBe("one")
  expect(await files.cp(at("b.md"), at("copy", "a.md"))).toEqual(done)
  expect(await text("copy", "a.md")).toBe("two")
})

it.skipIf(process.platform === "win32")("refuses at once what is no file, and may have no end", async () => {
  // Opening a pipe for reading normally waits until somebody writes, and /dev/zero never ends. A
  // check that came too late would hang this test rather than fail it.
  await promisify(execFile)("mkfifo", [at("notes", "pipe.md")])
  await symlink("/dev/zero", at("endless.md"))
  for (const path of [at("notes", "pipe.md"), at("endless.md"), at("notes")]) {
    await expect(files.read(path)).rejects.toMatchObject({code: "ENOTFILE"})
    await expect(documents.open(path, 1)).rejects.toMatchObject({code: "ENOTFILE"})
  }
  expect(await files.write(at("notes", "pipe.md"), "text")).toEqual(failure("ENOTFILE"))
  expect(await files.cp(at("notes", "pipe.md"), at("copy.md"))).toEqual(failure("ENOTFILE"))
  // A pipe named directly is refused, but one inside a copied folder is left out and the copy
  // succeeds.
  expect(await files.cp(at("notes"), at("copy"))).toEqual(done)
  expect(await readdir(at("copy"))).toEqual(["a.md"])
})

it("follows no links in the application's own folder, which may come from anybody", async () => {
  await mkdir(at("notes", ".folivant"))
  await symlink(at("b.md"), at("notes", ".folivant", "state.json"))
  await symlink(folder, at("notes", ".folivant", "previews"))
  const refused = failure("EPERM")
  // In the first path the file itself is a link, in the second a folder on the way is. Both lead
  // to b.md, whose text is checked below.
  for (const path of [at("notes/.folivant/state.json"), at("notes/.folivant/previews/b.md")]) {
    expect(await files.write(path, "{}")).toEqual(refused)
    expect(await files.writeExisting(path, "{}", "two")).toEqual(refused)
    expect(await files.cp(at("notes/a.md"), path)).toEqual(refused)
  }
  expect(await files.create(at("notes/.folivant/previews/new.md"))).toEqual(refused)
  expect(await files.mkdir(at("notes/.folivant/previews/new"))).toEqual(refused)
  expect(await text("b.md")).toBe("two")

  await mkdir(at("linked"))
  // Here .folivant itself is the link. Even a recursive mkdir, which would accept an existing
  // folder, is refused.
  await symlink(at("notes"), at("linked", ".folivant"))
  expect(await files.write(at("linked/.folivant/a.md"), "{}")).toEqual(refused)
  expect(await files.mkdir(at("linked/.folivant"), {recursive: true})).toEqual(refused)
  expect(await text("notes", "a.md")).toBe("one")
})

// Outside .folivant a link at the destination is no reason to refuse: the new file takes the
// link's place.
it("puts files in the place of links, and leaves alone what those lead to", async () => {
  const puts: ((path: string) => Promise<unknown>)[] = [
    path => files.write(path, "new"),
    path => files.writeBinary(path, Buffer.from("new")),
    path => files.cp(at("notes", "new.md"), path),
  ]
  await writeFile(at("notes", "new.md"), "new")
  // One target exists and the other doesn't. The first must keep its text and the second must not
  // come into being, which the two checks after the loops show.
  for (const target of ["b.md", "nowhere.md"])
    for (const put of puts) {
      await symlink(target, at("link.md"))
      // Even a link that leads nowhere counts as existing for create.
      expect(await files.create(at("link.md"), "new")).toEqual(failure("EEXIST"))
      expect(await put(at("link.md"))).toEqual(done)
      expect(await text("link.md")).toBe("new")
      // The link has become a plain file by now; it has to go so that the next way of writing
      // meets a link again.
      await rm(at("link.md"))
    }
  expect(await text("b.md")).toBe("two")
  expect((await readdir(folder)).sort()).toEqual(["b.md", "notes"])
})

it("never moves onto something", async () => {
  // A plain rename of the system may replace the destination silently, so the texts of both files
  // are checked as well.
  expect(await files.rename(at("b.md"), at("notes", "a.md"))).toEqual(
    failure("EEXIST", "Destination already exists"),
  )
  expect([await text("b.md"), await text("notes", "a.md")]).toEqual(["two", "one"])
  expect(await files.rename(at("notes"), at("moved"))).toEqual(done)
  expect(await text("moved", "a.md")).toBe("one")
})

/** Memory counts as a drive of its own. */
const otherDrive = "/dev/shm"

// Systems can't rename across drives, so such a move has to copy and then delete. This test needs
// a second drive and is skipped where /dev/shm doesn't exist.
it.runIf(existsSync(otherDrive))("moves folders to another drive and back, with open notes", async () => {
  const other = await mkdtemp(join(otherDrive, "folivant-files-"))
  onTestFinished(() => rm(other, {recursive: true, force: true}))
  await symlink("a.md", at("notes", "link.md"))
  const {documentId} = await documents.open(at("notes", "a.md"), 1)
  expect(await files.rename(at("notes"), join(other, "notes"))).toEqual(done)
  expect([await readdir(folder), await readdir(other)]).toEqual([["b.md"], ["notes"]])
  expect(await readlink(join(other, "notes", "link.md"))).toBe("a.md")
  // The file is deleted at its new place and the documents are told to look again. Saving with
  // recreate then brings it back, though the document was opened under the old path.
  await rm(join(other, "notes", "a.md"))
  await documents.refresh(other)
  expect(await documents.save(documentId, 1, {recreate: true})).toMatchObject({status: "saved"})

  await promisify(execFile)("mkfifo", [join(other, "notes", "pipe")])
  // A pipe can't be carried over, and leaving it out as cp does would lose it with the source. So
  // the move fails as a whole: nothing appears in the first folder, and a.md, link.md and pipe,
  // three entries, stay where they were.
  expect(await files.rename(join(other, "notes"), at("notes"))).toMatchObject({success: false})
  expect([await readdir(folder), (await readdir(join(other, "notes"))).length]).toEqual([["b.md"], 3])
})

describe("with an open document", () => {
  const refused = failure("DOCUMENT_MANAGED", "Managed documents must use the document protocol")

  // The link to an open document differs from the links above: writing to it is refused too,
  // instead of replacing the link.
  it("leaves its file to the documents service, whatever path leads there", async () => {
    await documents.open(at("notes", "a.md"), 1)
    await symlink(at("notes", "a.md"), at("alias.md"))
    for (const path of [at("notes", "a.md"), at("alias.md")]) {
      expect(await files.write(path, "x")).toEqual(refused)
      expect(await files.writeBinary(path, new Uint8Array())).toEqual(refused)
      expect(await files.writeExisting(path, "x")).toEqual(refused)
      expect(await files.cp(at("b.md"), path)).toEqual(refused)
      // A rename has the same code but its own message, as the destination exists in any case.
      expect(await files.rename(at("b.md"), path)).toEqual(
        failure("DOCUMENT_MANAGED", "Destination already exists"),
      )
    }
    // The destination is the folder above the open document, and that is enough for a refusal.
    expect(await files.cp(at("b.md"), at("notes"))).toEqual(refused)
    expect(await text("notes", "a.md")).toBe("one")
  })

  it("lets it follow a move and a deletion, but not with unsaved edits", async () => {
    const {documentId, ...state} = await documents.open(at("notes", "a.md"), 1)
    // An edit names the revision and the epochs that open answered, so it is based on the state
    // just read.
    const edit = {documentId, operationId: "1", baseRevision: state.revision, content: "edited"}
    documents.edit({...edit, pathEpoch: state.pathEpoch, leaseEpoch: state.leaseEpoch}, 1)
    const unsaved = failure(
      "FS_UNKNOWN_ERROR",
      "Prepare and save document before changing its path or deleting it",
    )
    // The edit is in memory alone at this point. Deleting or moving the folder above it is refused
    // until the save below; after that the same rename succeeds.
    expect(await files.removeDir(at("notes"))).toEqual(unsaved)
    expect(await files.rename(at("notes"), at("moved"))).toEqual(unsaved)

    expect(await documents.save(documentId, 1)).toMatchObject({status: "saved"})
    expect(await files.rename(at("notes"), at("moved"))).toEqual(done)
    expect(documents.list(1)[0]).toMatchObject({path: expect.stringContaining("/moved/a.md")})
    expect(await files.removeDir(at("moved"))).toEqual(done)
    // The document stays in the list after its file is deleted, marked as missing rather than
    // closed.
    expect(documents.list(1)[0]).toMatchObject({resourceState: "missing"})
  })
})
