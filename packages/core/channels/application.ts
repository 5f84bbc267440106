/** The application's folders, its first language, the notes folder and the user's own words. */
import {request} from "../channel"

export type InterfaceLanguage = "en" | "zh-CN"

export interface InitialLanguage {
  /** The system's language tag. */
  system: string
  /** The language chosen in the settings. */
  preferred?: InterfaceLanguage
}

export const applicationChannels = {
  initialLanguage: request<[], InitialLanguage>("application/initial-language"),
  /** With "/" separators; made when missing. */
  userDataFolder: request<[], string>("application/user-data-folder"),
  /** The notes folder to offer; with true, the default one whatever was chosen before. */
  initialNotesFolder: request<[builtIn?: boolean], string>("application/initial-notes-folder"),
  /** Puts the welcome note into the folder, remembers the folder and answers its absolute path. */
  prepareInitialNotes: request<[folder: string, language: string], string>(
    "application/prepare-initial-notes",
  ),
  /** The folder of installed plugins, after those that ship with the application were copied into it. */
  remotePluginFolder: request<[], string>("application/remote-plugin-folder"),
}

export const spellcheckChannels = {
  addWord: request<[word: string], void>("spellcheck/add-word"),
  replaceWords: request<[words: string[]], void>("spellcheck/replace-words"),
}
