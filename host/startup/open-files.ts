import {resolve} from "node:path"
import {createTurns, type FilePath, toFilePath} from "../../packages/core"
import {openFiles} from "../../packages/core/channels/window"
import type {Application, ShellWindow} from "../../shell"
import {filePathOf} from "../file-path"
import type {Ipc} from "../ipc"
import type {ApplicationWindows} from "../window"

/** The files that a command line names, as absolute paths. */
export function filesFromArgs(args: readonly string[], workingFolder = process.cwd(), skip = 1): string[] {
  return args
    .slice(skip)
    .filter(arg => arg && !arg.startsWith("-"))
    .map(arg => resolve(workingFolder, arg))
}

interface Receivers {
  ipc: Ipc
  windows: Pick<ApplicationWindows, "mainWindows" | "bringUp">
  /** Opens a window, since there is none. */
  openWindow(): void
}

/**
 * Files that the desktop asks to open, those of the first command line too. They wait while there is no window,
 * from the first moment on.
 */
export class OpenFiles {
  private readonly pending: FilePath[] = []
  private receivers?: Receivers
  private readonly inTurn = createTurns()

  constructor(app: Application) {
    this.keep(filesFromArgs(app.args))
    app.onOpenFile(path => {
      const window = this.firstWindow()
      if (!window) return this.keep([path])
      this.receivers!.windows.bringUp(window)
      this.send(window, [path])
    })
    app.onSecondInstance(({args, workingFolder}) => {
      const paths = filesFromArgs(args, workingFolder)
      const window = this.firstWindow()
      if (!window) {
        this.keep(paths)
        this.receivers?.openWindow()
        return
      }
      if (window.isMinimised) window.restore()
      window.show()
      window.focus()
      this.send(window, paths)
    })
  }

  /** From now on files go to the windows that there are. */
  deliverTo(receivers: Receivers) {
    this.receivers = receivers
  }

  /** The file that the next window opens first, if one waits. */
  async takeFirst() {
    const path = this.pending.shift()
    return path && filePathOf(path)
  }

  /** Gives a new window the files that still wait. */
  sendRest(window: ShellWindow) {
    if (this.pending.length) this.send(window, this.pending.splice(0))
  }

  private firstWindow() {
    return this.receivers?.windows.mainWindows()[0]
  }

  private keep(paths: string[]) {
    for (const path of paths.map(path => toFilePath(path)))
      if (!this.pending.includes(path)) this.pending.push(path)
  }

  private send(window: ShellWindow, paths: string[]) {
    void this.inTurn(async () =>
      this.receivers!.ipc.send(window, openFiles, await Promise.all(paths.map(filePathOf))),
    )
  }
}
