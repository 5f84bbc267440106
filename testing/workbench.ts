import {mkdir, mkdtemp, readFile, rm, symlink, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {basename, dirname, join} from "node:path"
import type {Page} from "playwright-core"
import {POLICY_ID, POLICY_VERSION} from "../host/privacy/consent"
import {openWindow} from "../packages/core/channels/window"
import {packPlugin, zipPackage} from "../scripts/pack-plugin.mjs"
import {type RunningApplication, startApplication} from "./application"
import {afterUse} from "./clean-up"

export interface WorkbenchSettings {
  /** Texts of the notes folder's files, by their path in it. */
  files?: Record<string, string>
  /** Folders with the sources of plugins that are installed and enabled. */
  plugins?: string[]
  /** Keys of the settings file. */
  settings?: Record<string, unknown>
  /** Other files of the user's data, by their path there. */
  stored?: Record<string, unknown>
  environment?: Record<string, string>
  isHeaded?: boolean
  /** The window works on a symbolic link to the notes folder. */
  isLinked?: boolean
}

declare const desktopBridge: {send(channel: string, ...args: unknown[]): void}

/** The application with a notes folder, past the welcome screen. */
export class Workbench {
  application!: RunningApplication
  page!: Page

  constructor(
    readonly home: string,
    private readonly options: WorkbenchSettings,
  ) {}

  /** The notes folder as the window knows it. */
  readonly notes = join(this.home, this.options.isLinked ? "linked-notes" : "notes")
  path = (name: string) => join(this.notes, name)
  read = (name: string) => readFile(this.path(name), "utf8")
  /** Puts files into the notes folder. */
  write = async (files: Record<string, string>) => {
    for (const [name, text] of Object.entries(files)) {
      await mkdir(dirname(this.path(name)), {recursive: true})
      await writeFile(this.path(name), text)
    }
  }
  /** Waits until a file holds just this text. */
  holds = (name: string, text: string) =>
    this.application.until(async () => (await this.read(name).catch(() => "")) === text)

  async start(args: string[] = []) {
    const {environment, isHeaded} = this.options
    this.application = await startApplication({home: this.home, args, environment, isHeaded})
    this.page = await this.application.page("app/index.html")
    await this.page.waitForSelector(".workspace")
  }

  /** The pages of all the application's windows. */
  windows = () => this.application.pages().filter(page => page.url().includes("app/index.html"))

  /** Opens another window and waits for its page. */
  async openWindow(folder: string): Promise<Page> {
    const known = this.windows()
    await this.page.evaluate(([channel, options]) => desktopBridge.send(channel, options), [
      openWindow.name,
      {folder, windowRetrive: true},
    ] as const)
    const page = await this.application.until(() => this.windows().find(window => !known.includes(window)))
    await page.waitForSelector(".workspace")
    return page
  }

  /** Installs the plugin whose package lies in a folder, from an archive and with the mouse, as the user does. */
  async install(packageFolder: string) {
    const archive = `${basename(packageFolder)}.zip`
    // The file dialog begins there.
    await writeFile(join(this.home, archive), await zipPackage(packageFolder))
    const importing = this.page.getByRole("button", {name: "Install from file…"})
    if (!(await importing.isVisible())) await this.page.getByRole("button", {name: "Plugin library"}).click()
    await importing.click()
    const dialog = await this.application.page("dialog.html")
    const closed = dialog.waitForEvent("close")
    // The window may be gone before the browser has told of the click.
    await Promise.any([closed, dialog.getByRole("option", {name: archive}).dblclick()])
    await closed
  }

  /** Quits as the desktop does at log-out: every document is settled first, which takes time on a busy machine. */
  quit = () => this.application.stop(30_000)

  async dispose() {
    await this.application?.stop()
    await rm(this.home, {recursive: true, force: true, maxRetries: 10, retryDelay: 100})
  }

  /** Clicks a file in the tree and waits for its text. */
  async open(name: string) {
    await this.page.click(`.file-tree-row[data-file-path$="/${name}"]`)
    // Without a handle on the element, which would keep it in the page's memory.
    for (const sign of [
      `.tab.active[data-tab-path$="/${name}"]`,
      `.qz-editor-host[data-qz-document-path$="/${name}"] >> visible=true`,
      ".editor-area[aria-busy=false]",
    ])
      await this.page.locator(sign).first().waitFor()
  }

  /** The document's lines as the visible editor shows them. */
  get text() {
    return this.page.locator(".markdown-wysiwyg .cm-content:not(.qz-virtual-tail-input) >> visible=true")
  }

  /** Puts the caret behind the last character. */
  async goToEnd() {
    await this.text.locator(".cm-line:not(.qz-virtual-tail *) >> visible=true").last().click()
    await this.page.keyboard.press("End")
  }
}

/** Starts it with its notes and settings. A test's workbench ends with the test. */
export async function startWorkbench(options: WorkbenchSettings = {}): Promise<Workbench> {
  const workbench = new Workbench(await mkdtemp(join(tmpdir(), "folivant-workbench-")), options)
  afterUse(() => workbench.dispose())
  const userData = join(workbench.home, "settings/Folivant-dev")
  const configuration = join(userData, "appConfig")
  const plugins = (options.plugins ?? []).map(source => ({source, id: basename(source)}))
  for (const {source, id} of plugins) await packPlugin(source, join(userData, "remote-plugins", id))
  const pluginIds = plugins.map(({id}) => id)
  const stored: Record<string, unknown> = {
    [join(configuration, "privacy-consent.json")]: {policyId: POLICY_ID, policyVersion: POLICY_VERSION},
    // An offer that comes by itself would lie over whatever is being tried.
    [join(userData, "updates", "auto-update.json")]: {enabled: false},
    [join(configuration, "state.json")]: {recentDirs: [workbench.notes], recentFiles: []},
    [join(configuration, "settings.json")]: {
      "plugins.installed": pluginIds,
      "plugins.enabled": pluginIds,
      "appearance.language": "en",
      ...options.settings,
      // On a busy machine any note may take long to load.
      "editor.preferences": {
        documentLoadTimeoutSeconds: 60,
        ...(options.settings?.["editor.preferences"] as object),
      },
    },
  }
  for (const [name, content] of Object.entries(options.stored ?? {})) stored[join(userData, name)] = content
  const folder = join(workbench.home, "notes")
  await mkdir(folder)
  if (options.isLinked) await symlink(folder, workbench.notes, "junction")
  await workbench.write(options.files ?? {})
  for (const [path, content] of Object.entries(stored)) {
    await mkdir(dirname(path), {recursive: true})
    await writeFile(path, typeof content === "string" ? content : JSON.stringify(content))
  }
  await workbench.start()
  return workbench
}
