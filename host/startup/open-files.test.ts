import {resolve, sep} from "node:path"
import {expect, it} from "vitest"
import {toFilePath} from "../../packages/core"
import {openFiles} from "../../packages/core/channels/window"
import {eventually} from "../../testing/eventually"
import {createStandInShell} from "../../testing/stand-in-shell"
import {createIpc} from "../ipc"
import {filesFromArgs, OpenFiles} from "./open-files"

it("takes the files out of a command line", () => {
  // The first argument is the program's own script and is skipped; the option and the empty
  // argument are dropped.
  const args = ["main.js", "-x", "", "notes/a.md", `.${sep}a b.md`, "/b.md"]
  const files = ["/home/u/notes/a.md", "/home/u/a b.md", "/b.md"]
  expect(filesFromArgs(args, "/home/u")).toEqual(files.map(path => resolve(path)))
})

/** A file at the top of the drive, in its one form. */
const full = (name: string) => toFilePath(resolve("/", name))

it("keeps files until there is a window, and then brings them to it", async () => {
  const {shell, events, createWindow} = createStandInShell()
  const files = new OpenFiles({...shell.app, args: ["main.js", "/first.md"]})
  events.openFile.emit(full("a.md"))
  // "a.md" in the folder "/" is the file that already waits from the event before, so it is kept
  // once.
  events.secondInstance.emit({args: ["main.js", "a.md", "b.md", "c.md"], workingFolder: "/"})

  const ipc = createIpc(shell.bridge, shell.windows, (_channel, _sender, answer) => answer())
  const window = createWindow()
  files.deliverTo({
    ipc,
    windows: {mainWindows: () => shell.windows.all(), bringUp: hidden => hidden.show()},
    openWindow: () => {},
  })
  expect(await files.takeFirst()).toBe(full("first.md"))
  files.sendRest(window as never)
  window.minimise()
  // A second start without files still brings the window up, and sends the empty list expected
  // below.
  events.secondInstance.emit({args: ["main.js"], workingFolder: "/"})
  expect(window.isMinimised).toBe(false)
  // Sending happens in turn and after the paths are looked up, so the messages come later than the
  // calls.
  await eventually(() =>
    expect(window.messages).toEqual([
      {channel: openFiles.name, args: [["a.md", "b.md", "c.md"].map(full)]},
      {channel: openFiles.name, args: [[]]},
    ]),
  )
})
