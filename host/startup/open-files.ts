import {resolve} from "node:path"
import {openFiles} from "../../packages/core/channels/window"
import type {Application, ShellWindow} from "../../shell"
import type {Ipc} from "../ipc"

/** The files that a command line names, as absolute paths. */
export function filesFromArgs(args: readonly string[], workingFolder = process.cwd(), skip = 1): string[] {
  return args
    .slice(skip)
    .filter(arg => arg && !arg.startsWith("-"))
    .map(arg => resolve(workingFolder, arg))
}

export interface OpenFilesOptions {
  app: Application
  ipc: Ipc
  /** The application's windows. */
  mainWindows(): ShellWindow[]
  /** Brings a window back that is hidden. */
  restoreHidden(window: ShellWindow): void
}

/** Files that the desktop asks to open. They wait while there is no window. */
export class OpenFiles {
  private readonly pending: string[] = []

  constructor(private readonly options: OpenFilesOptions) {
    const {app, mainWindows, restoreHidden} = options
    app.onOpenFile(path => {
      const [window] = mainWindows()
      if (!window) return this.keep([path])
      restoreHidden(window)
      this.send(window, [path])
    })
    app.onSecondInstance(({args, workingFolder}) => {
      const paths = filesFromArgs(args, workingFolder)
      const [window] = mainWindows()
      if (!window) return this.keep(paths)
      if (window.isMinimised) window.restore()
      window.show()
      window.focus()
      this.send(window, paths)
    })
  }

  /** The file that the next window opens first, if one waits. */
  takeFirst() {
    return this.pending.shift()
  }

  /** Gives a new window the files that still wait. */
  sendRest(window: ShellWindow) {
    if (this.pending.length) this.send(window, this.pending.splice(0))
  }

  private keep(paths: string[]) {
    for (const path of paths) if (!this.pending.includes(path)) this.pending.push(path)
  }

  private send(window: ShellWindow, paths: string[]) {
    this.options.ipc.send(window, openFiles, paths)
  }
}
