/** The application's folders, its first language, the notes folder and the user's own words. */
import {request} from "../channel"

export type InterfaceLanguage = "en" | "zh-CN"

export interface InitialLanguage {
  /** The system's language tag. */
  system: string
  /** The language chosen in the settings. */
  preferred?: InterfaceLanguage
}

export const initialLanguage = request<[], InitialLanguage>("application/initialLanguage")
/** With "/" separators; made when missing. */
export const userDataFolder = request<[], string>("application/userDataFolder")
/** The notes folder to offer; with true, the default one whatever was chosen before. */
export const initialNotesFolder = request<[builtIn?: boolean], string>("application/initialNotesFolder")
/** Puts the welcome note into the folder, remembers the folder and answers its absolute path. */
export const prepareInitialNotes = request<[folder: string, language: string], string>(
  "application/prepareInitialNotes",
)
/** The folder of installed plugins, after those that ship with the application were copied into it. */
export const remotePluginFolder = request<[], string>("application/remotePluginFolder")

export const addSpellcheckWord = request<[word: string], void>("spellcheck/addWord")
export const replaceSpellcheckWords = request<[words: string[]], void>("spellcheck/replaceWords")
