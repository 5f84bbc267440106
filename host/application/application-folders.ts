import {constants} from "node:fs"
import {copyFile, mkdir, readFile, rm} from "node:fs/promises"
import {isAbsolute, join, resolve} from "node:path"
import {failure, hasCode, toForwardSlashes, unlessMissing} from "../../packages/core"
import type {InitialLanguage, InterfaceLanguage} from "../../packages/core/channels/application"
import type {Application} from "../../shell"
import {filePathOf} from "../file-path"
import {logErrorEvent} from "../logging"
import {makeFolder} from "../make-folder"
import {isFolder} from "../path-checks"
import {StateFile} from "../state-file"
import {readUserSettings} from "../user-settings"

const welcomeNotes = {en: "Welcome to Folivant.md", zh: "欢迎使用Folivant.md"}

const isInterfaceLanguage = (value: unknown): value is InterfaceLanguage =>
  value === "en" || value === "zh-CN"

/** A missing or damaged file is as good as one that was never written. */
const readMembers = async (path: string) => {
  const value = await new StateFile(path).read().catch(() => undefined)
  return (value ?? {}) as Record<string, unknown>
}

/**
 * Puts the welcome note of the language into a notes folder and takes out the other one, unless the user has
 * written in it. Answers the note's file name. Existing files are never changed.
 */
async function copyWelcomeNote(notesFolder: string, source: string, language: string) {
  await makeFolder(notesFolder).catch(error => {
    // So says the system also where it has no folders but its own.
    throw hasCode(error, "ENOENT") ? failure("noFolderThere") : error
  })
  const isChinese = /^zh($|[-_])/i.test(language.trim())
  const [note, other] = isChinese ? [welcomeNotes.zh, welcomeNotes.en] : [welcomeNotes.en, welcomeNotes.zh]
  await copyFile(join(source, note), join(notesFolder, note), constants.COPYFILE_EXCL).catch(error => {
    if (!hasCode(error, "EEXIST")) throw error
  })
  const [shipped, present] = await Promise.all(
    [source, notesFolder].map(folder => readFile(join(folder, other)).catch(unlessMissing)),
  )
  if (shipped && present?.equals(shipped)) await rm(join(notesFolder, other))
  return note
}

interface ApplicationFoldersOptions {
  app: Pick<Application, "folders" | "locale">
  /** Where the welcome notes lie that ship with the application. */
  welcomeNotes: string
  /** Copies the plugins that ship with the application into the folder of installed ones. */
  syncBundledPlugins?(target: string): Promise<void>
}

/** Where the application keeps its things, and the folder in which the user's notes begin. */
export class ApplicationFolders {
  /** Holds the host's small state files and the windows' settings. */
  readonly appConfig: string
  private readonly notesFile: StateFile
  private pluginSync?: Promise<void>

  constructor(private readonly options: ApplicationFoldersOptions) {
    this.appConfig = join(options.app.folders.userData, "appConfig")
    this.notesFile = new StateFile(join(this.appConfig, "initial-notes.json"))
  }

  get defaultNotesDirectory() {
    return join(this.options.app.folders.documents, "Folivant")
  }

  systemLanguage() {
    return this.options.app.locale.trim() || "en"
  }

  async initialLanguage(): Promise<InitialLanguage> {
    const system = this.systemLanguage()
    const preferred = await this.preferredLanguage()
    return preferred ? {system, preferred} : {system}
  }

  /** Made where it is missing. Where it can't be, the windows go without it, and say so when there is something to keep. */
  async userDataFolder() {
    const {userData} = this.options.app.folders
    await mkdir(userData, {recursive: true}).catch(() => {})
    return toForwardSlashes(userData)
  }

  /** The notes folder to offer: the chosen one, one of an earlier version, or the default. */
  async initialNotesDirectory(): Promise<string> {
    const {directory} = await readMembers(this.notesFile.path)
    if (typeof directory === "string" && isAbsolute(directory)) return directory
    const earlier = join(this.options.app.folders.userData, "notes")
    return (await isFolder(earlier)) ? earlier : this.defaultNotesDirectory
  }

  /** Makes the folder ready for the first notes and remembers it. */
  async prepareInitialNotesDirectory(folder: unknown, language: unknown): Promise<string> {
    const chosen = typeof folder === "string" ? folder.trim() : ""
    if (!isAbsolute(chosen)) throw failure("chooseAbsoluteFolder")
    const directory = resolve(chosen)
    await this.prepareWelcomeNote(directory, language)
    await this.notesFile
      .write({directory})
      .catch(error => logErrorEvent("application.notes_folder.unrecorded", error))
    return filePathOf(directory)
  }

  async prepareWelcomeNote(notesFolder: string, language: unknown) {
    const chosen = isInterfaceLanguage(language)
      ? language
      : ((await this.preferredLanguage()) ?? this.systemLanguage())
    return copyWelcomeNote(notesFolder, this.options.welcomeNotes, chosen)
  }

  /** The folder of installed plugins, with those that ship with the application. */
  async remotePluginDirectory() {
    const folder = join(this.options.app.folders.userData, "remote-plugins")
    await mkdir(folder, {recursive: true})
    this.pluginSync ??= Promise.resolve(this.options.syncBundledPlugins?.(folder)).catch(error => {
      console.error("Bundled plugin setup failed", error)
      this.pluginSync = undefined
    })
    await this.pluginSync
    return toForwardSlashes(folder)
  }

  private async preferredLanguage(): Promise<InterfaceLanguage | undefined> {
    return (await readUserSettings(this.options.app.folders.userData)).language
  }
}
