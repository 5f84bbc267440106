/*
 * Runs the file tree's store against a real folder on disk, reached through a page of a test host,
 * and checks which entries the tree shows. Setup runs before each test, so `page`, `folder` and
 * the active Pinia belong to the running one. Most tests open the folder, change the disk or the
 * tree, and then wait with `eventually`, since changes on disk reach the tree in their own time.
 * Some set `page.interfere` to delay, fail or alter the host's answers. The block on the sorted
 * tree works on `FileTreeManager` alone.
 */
import {cp, mkdir, readdir, rename, rm, symlink, writeFile} from "node:fs/promises"
import {join} from "node:path"
import {createPinia, setActivePinia} from "pinia"
import {afterEach, beforeEach, describe, expect, it, vi} from "vitest"
import {codedError, type FilePath, isDocumentDirty, thisSystem, toFilePath} from "../../../packages/core"
import * as files from "../../../packages/core/channels/files"
import {onPluginNotification} from "../../../packages/plugin-core"
import {eventually} from "../../../testing/eventually"
import {type PageBridge, startPageHost} from "../../../testing/page-host"
import {documentsApi} from "../../services"
import {WorkspaceResult} from "../workspace-result"
import {FileNode, walkNodes} from "./file-node"
import {FileTreeManager} from "./file-tree-manager"
import {useFileTreeStore} from "./file-tree-store"

let page: PageBridge
let folder: FilePath
const at = (name: string) => toFilePath(join(folder, name))

// The new Pinia must be active before `useFileTreeStore()` is called, as the store is looked up
// without naming one; it also keeps state from passing between tests.
beforeEach(async () => {
  vi.spyOn(console, "info").mockImplementation(() => {})
  setActivePinia(createPinia())
  const host = startPageHost()
  page = host.openPage()
  Object.assign(globalThis, {desktopBridge: page})
  folder = host.path("notes")
  await mkdir(join(folder, "sub/deep"), {recursive: true})
  // By character code `File10.md` would come before `a.md`, and 10 before 2, so these names tell
  // the tree's order from a plain sort. `program.unknown` is there to be left out.
  for (const name of ["a.md", "File10.md", "file2.md", "sub/b.md", "sub/deep/c.md", "program.unknown"])
    await writeFile(join(folder, name), name)
})

afterEach(() => vi.restoreAllMocks())

/** The paths below the workspace folder, in the tree's order; folders end with a slash. */
const shown = (tree = useFileTreeStore()) =>
  [...walkNodes(tree.treeManager?.getRoot())]
    .slice(1)
    .map(node => node.path.slice(folder.length + 1) + (node.isDirectory ? "/" : ""))

/**
 * Paths must be given in the tree's order, folders with their slash. The shown list is filtered
 * rather than searched, so an entry that is there twice never matches; other entries don't matter.
 */
const appears = (...paths: string[]) =>
  eventually(() => expect(shown().filter(path => paths.includes(path))).toEqual(paths))
/**
 * A folder needs its slash here: `sub` without it would pass at once, because the tree shows
 * `sub/`.
 */
const vanishes = (path: string) => eventually(() => expect(shown()).not.toContain(path))

/**
 * Callers check `shown()` right after this without waiting, so `setWorkDir` must have read the
 * folder by the time it resolves.
 */
async function open() {
  const tree = useFileTreeStore()
  expect(await tree.setWorkDir(folder)).toBe(WorkspaceResult.SUCCESS)
  return tree
}

describe("reading a folder", () => {
  it("shows folders first, numbers by value, and only what opens here", async () => {
    // The file within has a supported ending, so only the folder's name can be what keeps it out.
    await mkdir(join(folder, ".git"))
    await writeFile(join(folder, ".git/config.md"), "")
    await open()
    expect(shown()).toEqual([
      "sub/",
      "sub/deep/",
      "sub/deep/c.md",
      "sub/b.md",
      "a.md",
      "file2.md",
      "File10.md",
    ])
  })

  it("leaves out entries that can't be read", async () => {
    vi.spyOn(console, "warn").mockImplementation(() => {})
    await symlink(join(folder, "nowhere"), join(folder, "broken.md"))
    // Lets the host answer, then swaps one listing for an error. Listings stand in the order of
    // the paths asked for, so the index in `paths` is also the place in the answer, and the other
    // folders of the same request stay readable.
    page.interfere = async (channel, [paths], ask) => {
      if (channel !== files.readDirs.name) return ask()
      const listings = (await ask()) as unknown[]
      const locked = (paths as string[]).indexOf(at("sub/deep"))
      return locked < 0 ? listings : listings.with(locked, codedError("EACCES", "EACCES: permission denied"))
    }
    await open()
    // The locked folder is gone itself, not just its contents, and so is the link that leads
    // nowhere.
    expect(shown()).toEqual(["sub/", "sub/b.md", "a.md", "file2.md", "File10.md"])
  })

  it("keeps the old folder when the new one can't be read or the user has moved on", async () => {
    vi.spyOn(console, "error").mockImplementation(() => {})
    const tree = await open()
    expect(await tree.setWorkDir("   ")).toBe(WorkspaceResult.EMPTY_WORK_DIR)
    expect(await tree.setWorkDir(join(folder, "missing"))).toBe(WorkspaceResult.FILE_SYSTEM_ERROR)
    expect(tree.loadError).toContain("exist")
    // This folder can be read; the last argument alone, answering that the change is no longer
    // wanted, makes it end as cancelled.
    expect(await tree.setWorkDir(join(folder, "sub"), false, () => false)).toBe(WorkspaceResult.CANCELLED)
    expect(tree.workDir).toBe(folder)
    // A file added now shows that the old folder is still followed after three failed changes, not
    // merely still displayed.
    await writeFile(join(folder, "later.md"), "")
    await appears("later.md")
  })

  it("shows and opens folders before all is read, and keeps what the user did meanwhile", async () => {
    // The promise runs its function at once, so `goOn` is the real release before anything can
    // call it.
    let goOn = () => {}
    const isLeftAlone = new Promise<void>(resolve => {
      goOn = resolve
    })
    // Holds back each `readDirs` request until `goOn()`, while other channels answer as usual.
    // Whatever shows up before then can't depend on that reading.
    page.interfere = async (channel, _args, ask) => {
      if (channel === files.readDirs.name) await isLeftAlone
      return ask()
    }
    const tree = useFileTreeStore()
    expect(await tree.showFolder(folder)).toBe(WorkspaceResult.SUCCESS)
    expect(shown()).toEqual(["sub/", "a.md", "file2.md", "File10.md"])
    tree.treeManager!.findNode(at("sub"))!.isOpen = true
    await appears("sub/deep/", "sub/b.md")
    // The draft exists only in the tree, not on disk, so the full reading would lose it if it
    // simply replaced what is there.
    tree.treeManager!.createDraftNodeWithOptions(at("sub"), {kind: "file", defaultName: "new.md"})
    goOn()
    // This note is the sign that the held reading has arrived; only then do the checks on the open
    // folder and the draft mean anything.
    await appears("sub/deep/c.md")
    expect(tree.treeManager!.findNode(at("sub"))!.isOpen).toBe(true)
    expect(tree.treeManager!.findDraftNode()!.name).toBe("new.md")
  })

  it("works without a watch, and tells so once", async () => {
    vi.spyOn(console, "error").mockImplementation(() => {})
    // Both global functions must lead to the same target, or a dispatched event would miss its
    // listeners. They are bound because they get called without the target, and stubbed before
    // `onPluginNotification` so that it finds them.
    const target = new EventTarget()
    vi.stubGlobal("addEventListener", target.addEventListener.bind(target))
    vi.stubGlobal("dispatchEvent", target.dispatchEvent.bind(target))
    const told = vi.fn()
    onPluginNotification(told)
    page.interfere = async (channel, _args, ask) => {
      if (channel === files.watchDir.name) throw new Error("No more watches")
      return ask()
    }
    const tree = await open()
    await tree.refreshTree()
    expect(shown()).toContain("a.md")
    // Opening and refreshing have both run by now, yet the user is told a single time.
    expect(told).toHaveBeenCalledOnce()
    // `restoreAllMocks` doesn't undo stubbed globals, so the test does it here.
    vi.unstubAllGlobals()
  })
})

describe("links to folders", () => {
  /** Folders of which each links to every other one, and a link out of the workspace. */
  async function openLinked() {
    // Twelve folders with twelve links each, one of them back to the folder itself: following
    // links without end would never finish.
    const names = Array.from({length: 12}, (_, number) => `package ${number}`)
    for (const name of names) {
      await mkdir(join(folder, name, "links"), {recursive: true})
      await writeFile(join(folder, name, "readme.md"), "")
      // A relative target counts from the folder that holds the link. From `package 3/links`,
      // `../..` is the workspace folder.
      for (const other of names) await symlink(join("../..", other), join(folder, name, "links", other))
    }
    await mkdir(join(folder, "../outside/inner"), {recursive: true})
    await writeFile(join(folder, "../outside/inner/x.md"), "")
    await symlink("../outside", join(folder, "out"))
    return open()
  }
  // Toggles, so a second click closes. The node must be in the tree already, which is why tests
  // wait for an entry before clicking it.
  const click = (path: string) => {
    const node = useFileTreeStore().treeManager!.findNode(at(path))!
    node.isOpen = !node.isOpen
  }

  it("stand closed, and each folder behind them is read when it opens", async () => {
    const tree = await openLinked()
    // The folder itself, `links/`, twelve links and `readme.md` make 15. The slash after the 1
    // keeps `package 10` and `package 11` out of the count.
    expect(shown().filter(path => path.startsWith("package 1/"))).toHaveLength(15)
    expect(shown()).not.toContain("out/inner/")
    click("package 1")
    click("package 1/links")
    click("package 1/links/package 2")
    await appears("package 1/links/package 2/links/", "package 1/links/package 2/readme.md")
    expect(shown()).not.toContain("package 1/links/package 2/links/package 3/")

    // The tree finds the way to a note, and keeps what is open when it is read anew.
    tree.revealPathInTree(at("out/inner/x.md"))
    await appears("out/inner/x.md")
    await tree.updateOpenedFiles(FileNode.file(at("out/inner/x.md")))
    await tree.refreshTree()
    // Folders behind links are read only when open, so a tree just read anew may lack this note
    // for a moment. That must not mark its tab as deleted.
    expect(tree.isPathDeleted(join(folder, "out/inner/x.md"))).toBe(false)
    await appears("out/inner/x.md", "package 1/links/package 2/readme.md")
  })

  it("show what happens behind them while they are open", async () => {
    await openLinked()
    click("out")
    await appears("out/inner/")
    await writeFile(join(folder, "out/new.md"), "")
    await appears("out/new.md")
    // The next two changes happen while the folder is closed, so they must be found by reading it
    // again when it reopens.
    click("out")
    await rm(join(folder, "out/new.md"))
    await writeFile(join(folder, "out/newer.md"), "")
    click("out")
    await appears("out/inner/", "out/newer.md")
    await vanishes("out/new.md")

    await symlink("../outside/inner", join(folder, "later"))
    await appears("later/")
    click("later")
    await appears("later/x.md")
  })
})

describe("changes on disk", () => {
  it("show each new, deleted and renamed entry once", async () => {
    const tree = await open()
    const revision = tree.contentRevision
    await writeFile(join(folder, "new.md"), "")
    await rm(join(folder, "a.md"))
    await appears("new.md")
    await vanishes("a.md")
    expect(tree.isPathDeleted(join(folder, "a.md"))).toBe(true)
    expect(tree.contentRevision).toBeGreaterThan(revision)

    // Only one name changes on disk, but everything below must appear under the new path. The file
    // written afterwards shows that the moved folders are followed too.
    await rename(join(folder, "sub"), join(folder, "moved"))
    await appears("moved/", "moved/deep/", "moved/deep/c.md", "moved/b.md")
    await vanishes("sub/")
    await writeFile(join(folder, "moved/deep/inside.md"), "")
    await appears("moved/deep/inside.md")

    const file = join(folder, "moved/b.md")
    // A deleted folder counts for all below it, so marking the workspace folder covers
    // `moved/b.md`. Restoring the file clears the marks of the folders above it as well.
    tree.discardDeletedPath(folder)
    expect(tree.isPathDeleted(file)).toBe(true)
    tree.restorePath(file)
    expect(tree.isPathDeleted(file)).toBe(false)
  })

  it("open a folder that comes later than its note is looked for, as when another window renames it", async () => {
    const tree = await open()
    // Nothing exists at this path yet. The tree has to remember both folders on the way and open
    // each when it arrives.
    tree.revealPathInTree(at("moved/deep/c.md"))
    await rename(join(folder, "sub"), join(folder, "moved"))
    await appears("moved/deep/c.md")
    for (const name of ["moved", "moved/deep"])
      expect(tree.treeManager!.findNode(at(name))!.isOpen).toBe(true)
  })

  it("take in thousands of files at a time, and leave closed folders closed", async () => {
    const tree = await open()
    // Built beside the workspace, where the tree doesn't look, so that the copy brings everything
    // in at one go.
    const source = `${folder}-source`
    for (const part of ["x", "y/z"]) await mkdir(join(source, part), {recursive: true})
    await Promise.all(
      Array.from({length: 2000}, (_, n) => writeFile(join(source, n % 2 ? "x" : "y/z", `${n}.md`), "")),
    )
    await cp(source, join(folder, "copy"), {recursive: true})
    // 2000 files plus the folders `copy/`, `copy/x/`, `copy/y/` and `copy/y/z/`.
    await eventually(() => expect(shown().filter(path => path.startsWith("copy/"))).toHaveLength(2004))
    expect(new Set(shown()).size).toBe(shown().length)
    expect(tree.treeManager!.findNode(at("copy"))!.isOpen).toBe(false)
  })
})

it("comes back by itself when the workspace folder was away for a while", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {})
  const tree = await open()
  await rename(folder, `${folder} away`)
  // Without this wait the folder could be back before its absence was noticed, and the test would
  // prove nothing.
  await eventually(() => expect(tree.loadError).toContain("exist"))
  await rename(`${folder} away`, folder)
  await eventually(() => expect(tree.loadError).toBe(null))
  expect(shown()).toContain("a.md")
})

// On Windows a backslash separates folders, so such a name can't exist there.
it.skipIf(thisSystem === "windows")("keeps a name with a backslash apart from a folder's file", async () => {
  await writeFile(join(folder, "sub\\b.md"), "beside the folder")
  const tree = await open()
  expect(shown()).toContain("sub\\b.md")
  await tree.deleteNode(tree.treeManager!.findNode(at("sub\\b.md"))!)
  await vanishes("sub\\b.md")
  expect(shown()).toContain("sub/b.md")
  expect(await readdir(folder)).not.toContain("sub\\b.md")
  expect(await readdir(join(folder, "sub"))).toContain("b.md")
})

it("shows Markdown files with any of their endings", async () => {
  const names = ["long.markdown", "short.mkd", "UPPER.MDOWN"]
  for (const name of names) await writeFile(join(folder, name), "")
  await open()
  expect(shown()).toEqual(expect.arrayContaining(names))
})

describe("the sorted tree", () => {
  const path = (text: string) => toFilePath(text)
  const file = (place: FilePath) => FileNode.file(place)
  const manager = () => {
    const root = FileNode.folder(path("/w"))
    // Handed over with the file before the folder, although the tests expect `dir` first.
    root.children = [file(path("/w/b.md")), FileNode.folder(path("/w/dir"))]
    return new FileTreeManager(root)
  }
  const names = (tree: FileTreeManager) => tree.getRoot().children.map(node => node.name)

  it("lets a draft make way for the file, but keeps an entry under rename", () => {
    const tree = manager()
    tree.createDraftNodeWithOptions(path("/w"), {kind: "file", defaultName: "a.md"})
    expect(names(tree)).toEqual(["dir", "a.md", "b.md"])
    expect(tree.addFile(path("/w/a.md"))).toBe(true)
    expect(tree.addFile(path("/w/a.md"))).toBe(false)
    expect(tree.findDraftNode()).toBeNull()

    tree.markNodeAsRenameDraft(path("/w/b.md"))
    // A new draft takes the place of an earlier one, but `b.md` is a real entry under rename and
    // must stay. The new folder has no name yet and so sorts first.
    tree.createDraftNode(path("/w"), "dir")
    expect(names(tree)).toEqual(["", "dir", "a.md", "b.md"])
    expect(tree.clearDraftNode()).toBe(true)
    expect(names(tree)).toEqual(["dir", "a.md", "b.md"])
  })

  it("moves folders with all below them, but never into themselves", () => {
    const tree = manager()
    tree.addDirectory(path("/w/dir/inner"))
    tree.addFile(path("/w/dir/inner/x.md"))
    expect(tree.relocateNode(path("/w/dir"), path("/w/dir/inner/dir"))).toBe(false)
    expect(tree.relocateNode(path("/w/dir/inner"), path("/w/outer"))).toBe(true)
    // Entries below a moved folder get new paths too: `/w/dir/inner/x.md` is now found at
    // `/w/outer/x.md`.
    expect(tree.findNode(path("/w/outer/x.md"))?.name).toBe("x.md")
    expect(tree.findNode(path("/w/dir/inner"))).toBeNull()
    expect(FileTreeManager.fromJson(tree.toJson()).toJson()).toBe(tree.toJson())
  })
})

it("gives up an open document with its deleted file, so that closing asks nothing", async () => {
  const tree = await open()
  const path = at("sub/b.md")
  await documentsApi.open(path)
  // Deletes the folder, not the note, so the open document must be reached through its parent.
  await tree.deleteNode(tree.treeManager!.findNode(at("sub"))!)
  const [document] = await documentsApi.list()
  expect(document).toMatchObject({path, resourceState: "missing"})
  expect(isDocumentDirty(document!)).toBe(false)
})

it("takes tabs along when their folder or file moves, opened at the host or not", async () => {
  const tree = await open()
  for (const name of ["a.md", "sub/b.md", "sub/deep/c.md"])
    await tree.updateOpenedFiles(tree.treeManager!.findNode(at(name))!)
  tree.togglePinned(at("sub/b.md"))
  expect(await tree.moveNode(at("sub"), at("moved"))).toMatchObject({success: true})
  const tabs = () => tree.opendFiles.map(({path, name}) => [path.slice(folder.length + 1), name])
  expect(tabs()).toEqual([
    ["a.md", "a.md"],
    ["moved/b.md", "b.md"],
    ["moved/deep/c.md", "c.md"],
  ])
  // Pins are kept as paths, so a move has to rewrite them along with the tabs.
  expect(tree.pinnedPaths).toEqual([at("moved/b.md")])
  expect(tree.activeFile?.path).toBe(at("moved/deep/c.md"))

  // After "save as" the old file keeps its place in the tree.
  await cp(join(folder, "a.md"), join(folder, "copy.md"))
  // The tab was opened with the tree's own node; renaming that in place would take `a.md` out of
  // the tree.
  tree.followMove(at("a.md"), at("copy.md"), true)
  expect(tabs()[0]).toEqual(["copy.md", "copy.md"])
  expect(shown()).toContain("a.md")
})
