/*
 * Runs document replacement, exclusive creation and journal recovery against real files in a
 * temporary folder. Each test gets a fresh folder with a `notes` subfolder, one document and an
 * initialized journal, which is installed as module state in the code under test. The cleanup
 * first asserts that no temporary file is left in `notes`, then uninstalls the journal and deletes
 * the folder. Permission tests go through a child process, which loads a built copy of the module
 * and can run as a different user.
 */
import {execFile} from "node:child_process"
import {readFileSync, watch, writeFileSync} from "node:fs"
import {
  chmod,
  mkdir,
  mkdtemp,
  open,
  readdir,
  readFile,
  readlink,
  rm,
  stat,
  symlink,
  writeFile,
} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join, resolve} from "node:path"
import {setTimeout as sleep} from "node:timers/promises"
import {pathToFileURL} from "node:url"
import {promisify} from "node:util"
import {build} from "vite"
import {afterEach, beforeEach, describe, expect, it} from "vitest"
import {nodeBuild} from "../../scripts/build.mjs"
import {eventually} from "../../testing/eventually"
import {TransactionJournal} from "./journal"
import {createDocumentExclusive, setTransactionJournal, writeExistingDocument} from "./safe-write"

const run = promisify(execFile)

let folder: string
let journalFile: string
const at = (name: string) => join(folder, "notes", name)
const text = (name: string) => readFile(at(name), "utf8")

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "folivant-write-"))
  journalFile = join(folder, "journal.json")
  await writeFile(join(folder, "journal.json"), "[]")
  await mkdir(join(folder, "notes"))
  // The journal has to be initialized before it is installed, and it stays installed for all later
  // calls until the cleanup takes it out.
  const journal = new TransactionJournal(journalFile)
  await journal.initialize()
  setTransactionJournal(journal)
  await writeFile(at("a.md"), "old\r\n")
})

afterEach(async () => {
  // Whatever a test did, no temporary file may be left.
  const names = await readdir(join(folder, "notes"))
  // This has to come before the folder is deleted. A test that plants a temporary file and expects
  // it to survive must therefore remove it itself.
  expect(names.filter(name => name.endsWith(".tmp"))).toEqual([])
  setTransactionJournal(undefined)
  await rm(folder, {recursive: true})
})

describe("writeExistingDocument", () => {
  it("replaces the text and keeps permissions and links", async () => {
    // `chmod` ignores the umask, while a newly created file is subject to it: with a umask of 022
    // a fresh file would get 0o644. The mode thus survives only if it is copied from the old file.
    await chmod(at("a.md"), 0o666)
    await symlink("a.md", at("link.md"))
    // The save goes through the link, so the rename has to hit `a.md`; renaming over the given
    // path would turn the link into a plain file.
    await writeExistingDocument(at("link.md"), "\uFEFFnew\r\n", "old\r\n")
    expect(await readFile(at("a.md"))).toEqual(Buffer.from("\uFEFFnew\r\n"))
    expect(await readlink(at("link.md"))).toBe("a.md")
    expect((await stat(at("a.md"))).mode & 0o777).toBe(0o666)
  })

  it.runIf(process.platform === "win32")("waits while another program has the file to itself", async () => {
    const exclusively = 0x10000000
    const other = await open(at("a.md"), exclusively)
    // Not awaited here, as the timer that closes the other handle starts only on the next line;
    // awaiting the save first would leave the file held.
    const saved = writeExistingDocument(at("a.md"), "new", "old\r\n")
    const isFree = sleep(300).then(() => other.close())
    await saved
    await isFree
    expect(await text("a.md")).toBe("new")
  })

  const hasAttributes = process.platform !== "win32"
  it.runIf(hasAttributes)("keeps the attributes that other programs gave the file", async context => {
    // Imported inside the test, so that platforms where the test is skipped don't load the module.
    const {getAttribute, setAttribute} = await import("@napi-rs/xattr")
    const tags = ["user.xdg.tags", "garden,plans"] as const
    // Not every file system stores extended attributes. If setting one fails, the test is skipped
    // rather than failed.
    await setAttribute(at("a.md"), ...tags).catch(() => context.skip("the file system has none"))
    await writeExistingDocument(at("a.md"), "new")
    expect(String(await getAttribute(at("a.md"), tags[0]))).toBe(tags[1])
  })

  /** Has another user write "new", as the superuser may do everything. Answers the code of the failure, if any. */
  async function writeAsOther(folderMode: number, fileMode: number) {
    const program = join(folder, "program")
    // The child is plain Node without the test runner's transformation, so the TypeScript module
    // and its imports are built to JavaScript first.
    await build(nodeBuild({write: resolve("host/documents/safe-write.ts")}, program))
    // Paths go in through `JSON.stringify`, which turns them into quoted literals with backslashes
    // escaped. The script prints only on failure, so an empty answer means that the save
    // succeeded.
    const script = `
      const {writeExistingDocument} = await import(${JSON.stringify(pathToFileURL(join(program, "write.js")).href)})
      await writeExistingDocument(${JSON.stringify(at("a.md"))}, "new").catch(({code}) => console.log(code))`
    // `mkdtemp` makes a folder that only its owner may enter, so the outer folder has to be opened
    // before another user can reach the document or the built program.
    await Promise.all([
      chmod(folder, 0o755),
      chmod(join(folder, "notes"), folderMode),
      chmod(at("a.md"), fileMode),
    ])
    // Only the superuser can switch to another user. Anyone else runs the child as themselves, and
    // the mode bits hold for them anyway. `getuid` doesn't exist on Windows, hence the optional
    // call.
    const user = process.getuid?.() === 0 ? {uid: 65534, gid: 65534} : {}
    const {stdout} = await run(process.execPath, ["--input-type=module", "-e", script], user)
    // Makes the folder listable again, which the `readdir` in the cleanup needs after a mode such
    // as 0o333.
    await chmod(join(folder, "notes"), 0o777)
    return stdout.trim()
  }

  it("leaves a file alone that the user may not write", async () => {
    // The folder's mode alone would let the user rename a new file over this one. It is the
    // explicit access check on the document that refuses.
    expect(await writeAsOther(0o777, 0o444)).toMatch(/^(EACCES|EPERM)$/)
    expect(await text("a.md")).toBe("old\r\n")
  })

  it("has saved also in a folder that the user may not list", async () => {
    // Mode 0o333 allows creating and renaming but not listing, so opening the folder to sync it
    // fails with a permission error. The save has to put up with that.
    expect(await writeAsOther(0o333, 0o666)).toBe("")
    expect(await text("a.md")).toBe("new")
  })

  it("takes names as long as the file system does", async () => {
    // Each of these characters takes 3 bytes in UTF-8, so the name has 84 × 3 + 3 = 255 bytes, the
    // limit of many file systems. A temporary name that merely added something to it would be too
    // long.
    const name = `${"长".repeat(84)}.md`
    await writeFile(at(name), "old")
    await writeExistingDocument(at(name), "new")
    expect(await text(name)).toBe("new")
  })

  it("leaves a file alone that holds another text than expected", async () => {
    await expect(writeExistingDocument(at("a.md"), "new", "older")).rejects.toMatchObject({code: "ECONFLICT"})
    expect(await text("a.md")).toBe("old\r\n")
  })

  it("has done its work when another program formats the file at once", async () => {
    // Both texts have 4,000,000 characters, so the size can't reveal the formatter's write; the
    // modification time has to. The check after the replacement then finds another text, but one
    // written since, and raises no EUNCERTAIN.
    const [typed, formatted] = ["*a*\n".repeat(1_000_000), "_a_\n".repeat(1_000_000)]
    const formatter = watch(join(folder, "notes"), () => {
      // The comparison lets the formatter act only once the whole typed text is in place, and
      // keeps it from answering its own write.
      if (readFileSync(at("a.md"), "utf8") === typed) writeFileSync(at("a.md"), formatted)
    })
    try {
      await writeExistingDocument(at("a.md"), typed, "old\r\n")
      // The watcher may report the change only after the save has ended, so the formatted text is
      // waited for.
      await eventually(async () => expect((await text("a.md")) === formatted).toBe(true))
    } finally {
      formatter.close()
    }
  })

  it("leaves a file alone that is no UTF-8 text", async () => {
    // "caf" followed by a lone 0xE9, which is an incomplete sequence in UTF-8 and decodes to the
    // replacement character.
    const latin = Buffer.from([0x63, 0x61, 0x66, 0xe9])
    await writeFile(at("latin.txt"), latin)
    const asRead = latin.toString()
    // The expected text is the decoded one, so the comparison finds no conflict. Only the check
    // for lossy decoding prevents the replacement character from being written over the original
    // byte.
    await expect(writeExistingDocument(at("latin.txt"), `${asRead}!`, asRead)).rejects.toThrow("not UTF-8")
    expect(await readFile(at("latin.txt"))).toEqual(latin)
  })
})

describe("createDocumentExclusive", () => {
  it("creates a file, but never over something else", async () => {
    await createDocumentExclusive(at("new.md"), "text")
    expect(await text("new.md")).toBe("text")
    // The link's target doesn't exist, so a check that follows links would take the name for free.
    await symlink("nowhere", at("dangling.md"))
    for (const name of ["new.md", "dangling.md"])
      await expect(createDocumentExclusive(at(name), "other")).rejects.toMatchObject({code: "EEXIST"})
    expect(await text("new.md")).toBe("text")
  })
})

describe("the journal at the next start", () => {
  // A name in the form that the journal accepts for temporary files: a dot, the document's name, a
  // UUID and the suffix.
  const temporary = ".a.md.0f8fad5b-d9cb-469f-a165-70867728950e.tmp"
  // A second journal on the same file plays the next start. It isn't installed, so saves keep
  // using the one from `beforeEach`.
  const restart = () => new TransactionJournal(journalFile).initialize()

  it("removes the temporary file that a crash left", async () => {
    await writeFile(at(temporary), "half")
    await writeFile(journalFile, JSON.stringify([{target: at("a.md"), temporary: at(temporary)}]))
    await restart()
    // That the temporary file itself is gone is asserted by `afterEach`.
    expect(await readFile(journalFile, "utf8")).toBe("[]")
  })

  it("starts afresh from an unreadable file and keeps a copy", async () => {
    // An empty file and a list cut off in the middle, as an interrupted write may leave them. The
    // second round also shows that a newer copy replaces the older one.
    for (const remains of ["", '[{"target":"/a']) {
      await writeFile(journalFile, remains)
      await restart()
      expect(await readFile(`${journalFile}.unreadable`, "utf8")).toBe(remains)
    }
  })

  it("deletes nothing when the list names anything but temporary files", async () => {
    const entries = JSON.stringify([
      {target: at("a.md"), temporary: at(temporary)},
      {target: at("b.md"), temporary: at("a.md")},
    ])
    await writeFile(at(temporary), "half")
    await writeFile(journalFile, entries)
    await restart()
    expect(await readFile(`${journalFile}.unreadable`, "utf8")).toBe(entries)
    expect(await text("a.md")).toBe("old\r\n")
    // Without `force` this fails if the file is missing, so it also proves that the valid entry's
    // file wasn't deleted.
    await rm(at(temporary))
  })

  it("is no condition for saving", async () => {
    await rm(journalFile)
    // A folder with something in it stands where the journal file belongs, so the journal can
    // neither write that file nor rename another over it.
    await mkdir(join(journalFile, "in the way"), {recursive: true})
    await writeExistingDocument(at("a.md"), "new")
    expect(await text("a.md")).toBe("new")
  })
})
