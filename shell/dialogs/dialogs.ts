/*
 * Shows message boxes and file pickers in windows of their own and turns what their page answers
 * into promises. The public methods fill in defaults and build a request, which #ask passes to the
 * page as a window parameter. The page then calls back over the bridge for listings, checks and
 * its answer, and is served only while its window is in #open. An answer, a closed window and a
 * failed load all end in #finish, which settles the promise once.
 */
import type {ApplicationOptions} from "../application/application"
import type {PageBridge} from "../bridge/bridge"
import type {
  Application,
  Desktop,
  Dialogs,
  MessageBoxOptions,
  OpenDialogOptions,
  Rectangle,
  SaveDialogOptions,
  ShellWindow,
  Size,
} from "../types"
import type {BrowserWindows} from "../windows/windows"
import {createFolder, existingStart, isTaken, listFolder, listPlaces} from "./folders"
import {DialogLooks} from "./looks"
import {type DialogRequest, dialogChannels, type PickerOptions} from "./messages"
import {centerOver, messageSize} from "./size"

const pickerSize: Size = {width: 820, height: 540}
/**
 * For pickers only: a message box with one short line is estimated at 122 high, well below this.
 */
const smallestPicker: Size = {width: 560, height: 380}

interface DialogSurroundings {
  app: Application
  windows: BrowserWindows
  bridge: PageBridge
  desktop: Desktop
  canBeName: ApplicationOptions["canBeName"]
}

export class ShellDialogs implements Dialogs {
  readonly looks: DialogLooks
  /** What each open dialog waits for. */
  readonly #open = new Map<ShellWindow, (answer: unknown) => void>()

  constructor(private readonly shell: DialogSurroundings) {
    const {app, bridge} = shell
    this.looks = new DialogLooks(app.locale)
    const {home} = app.folders
    // Registers a handler that is reached only by windows with an open dialog; other pages get an
    // error.
    const serve = <Args extends unknown[]>(
      channel: string,
      handler: (sender: ShellWindow, ...args: Args) => unknown,
    ) =>
      bridge.handle(channel, (sender, ...args) => {
        if (!this.#open.has(sender)) throw new Error("Only dialogs may ask this")
        return handler(sender, ...(args as Args))
      })
    serve(dialogChannels.answer, (sender, answer: unknown) => this.#finish(sender, answer))
    serve(dialogChannels.fit, (sender, height: number) => {
      // Differences up to 2 are left alone: an estimate of 200 stays for a page of 202, but grows
      // for one of 203.
      if (Math.abs(sender.bounds.height - height) > 2) sender.setBounds({height})
    })
    serve(dialogChannels.places, () => listPlaces(app.folders))
    serve(dialogChannels.list, (_, path: string) => listFolder(path, home))
    serve(dialogChannels.createFolder, (_, parent: string, name: string) => createFolder(parent, name))
    serve(dialogChannels.canBeName, (_, name: string) => this.shell.canBeName(name))
    serve(dialogChannels.isTaken, (_, path: string) => isTaken(path))
  }

  /**
   * Resolves to the index of a button. Without a choice by the caller the first button is the
   * default and the last one cancels: of "Yes" and "No", 0 and 1.
   */
  async showMessage(options: MessageBoxOptions, asker?: ShellWindow) {
    const buttons = options.buttons.length ? options.buttons : ["OK"]
    const {defaultButton = 0, cancelButton = buttons.length - 1} = options
    const request: DialogRequest = {
      type: "message",
      options: {...options, buttons, defaultButton, cancelButton},
    }
    const answer = await this.#ask(request, options.title, messageSize({...options, buttons}), asker)
    // A closed window answers null, which counts as the cancel button.
    return typeof answer === "number" ? answer : cancelButton
  }

  async pickFolder(options: OpenDialogOptions, asker?: ShellWindow) {
    return (await this.#pick({...options, kind: "folder"}, asker))?.[0] ?? null
  }

  pickFiles(options: OpenDialogOptions, asker?: ShellWindow) {
    return this.#pick({...options, kind: "files"}, asker)
  }

  async pickSavePath(options: SaveDialogOptions, asker?: ShellWindow) {
    return (await this.#pick({...options, kind: "save"}, asker))?.[0] ?? null
  }

  /**
   * Resolves the start path before the window opens, so the page is given a folder that could be
   * found. For saving, the proposed name survives even if its folder doesn't. The result is null
   * when the user cancels.
   */
  async #pick(options: OpenDialogOptions & Pick<PickerOptions, "kind">, asker?: ShellWindow) {
    const {kind, title = "", startPath, buttonLabel, filters = [], multiple = false} = options
    const request: DialogRequest = {
      type: "picker",
      options: {
        kind,
        title,
        buttonLabel,
        filters,
        isMultiple: multiple,
        startPath: await existingStart(startPath, this.shell.app.folders, kind === "save"),
      },
    }
    return (await this.#ask(request, title, pickerSize, asker)) as string[] | null
  }

  /** Answers what the page answers, or null when the window is closed. */
  async #ask(request: DialogRequest, title = this.shell.app.name, size: Size, parent?: ShellWindow) {
    const {language, colorScheme, colors} = this.looks.of(parent)
    // Awaited before the window is created, so that it appears in its final place.
    const bounds = await this.#place(size, parent)
    const window = this.shell.windows.create(
      {
        title,
        bounds,
        parent,
        minimumSize: request.type === "picker" ? smallestPicker : undefined,
        parameters: {
          dialog: JSON.stringify(request),
          language,
          "color-scheme": colorScheme,
          colors: JSON.stringify(colors ?? {}),
        },
      },
      {isInternal: true},
    )
    const release = parent && this.#holdParent(parent, window)
    // The window enters #open before its page loads, because the page's first requests would be
    // refused otherwise.
    const answer = await new Promise<unknown>(resolve => {
      this.#open.set(window, resolve)
      window.onClosed(() => this.#finish(window, null))
      window.loadPage("../shell/dialog.html").catch(() => this.#finish(window, null))
    })
    release?.()
    return answer
  }

  /**
   * The entry goes before the window does: if destroying reports a closing, the second call finds
   * nothing to resolve and null can't overtake the answer.
   */
  #finish(window: ShellWindow, answer: unknown) {
    const resolve = this.#open.get(window)
    this.#open.delete(window)
    window.destroy()
    resolve?.(answer)
  }

  async #place(size: Size, parent?: ShellWindow): Promise<Rectangle> {
    const {desktop} = this.shell
    // A parent that is gone or minimised gives no useful position, so the dialog is centred on the
    // primary display instead.
    const isThere = parent && !parent.isDestroyed && !parent.isMinimised
    const {workArea} = isThere ? await desktop.displayMatching(parent.bounds) : await desktop.primaryDisplay()
    return centerOver(size, isThere ? parent.bounds : workArea, workArea)
  }

  /** The window behind a dialog takes no input, and leaves with its dialog. */
  #holdParent(parent: ShellWindow, dialog: ShellWindow) {
    const window = this.shell.windows.get(parent.id)
    window?.setIgnoresInput(true)
    // Focus that reaches the parent is handed to the dialog, and closing the parent closes the
    // dialog as well.
    const stops = [parent.onFocused(() => dialog.focus()), parent.onClosed(() => dialog.destroy())]
    return () => {
      // The listeners go first, or focusing the parent below would send the focus back to the
      // dialog.
      for (const stop of stops) stop()
      window?.setIgnoresInput(false)
      if (!parent.isDestroyed) parent.focus()
    }
  }
}
