/*
 * Serves the application channels from one table of handlers, on top of folders and a spellchecker
 * that the caller provides. Only the word list is created here, and its loading starts before the
 * table is served.
 */
import {join} from "node:path"
import * as application from "../../packages/core/channels/application"
import type {Spelling} from "../../shell"
import type {Ipc} from "../ipc"
import {StateFile} from "../state-file"
import type {ApplicationFolders} from "./application-folders"
import {SpellcheckWords} from "./spellcheck-words"

interface ApplicationIpcOptions {
  ipc: Ipc
  spelling: Spelling
  folders: ApplicationFolders
}

/** Answers where things are, prepares the first notes folder and keeps the user's own words. */
export function registerApplicationIpc({ipc, spelling, folders}: ApplicationIpcOptions) {
  // Lies beside the other state files, so the folders object decides the place of the word list
  // too.
  const file = new StateFile(join(folders.appConfig, "spellcheck-whitelist.json"))
  const words = new SpellcheckWords(file, list => spelling.setWords(list))
  // A request may come before this ends, since changes to the words wait for it themselves.
  void words.load()
  ipc.serve(application, {
    initialLanguage: () => folders.initialLanguage(),
    userDataFolder: () => folders.userDataFolder(),
    // Only the value true asks for the default folder; anything else gets the chosen or earlier
    // one first.
    initialNotesFolder: (_, builtIn) =>
      builtIn === true ? folders.defaultNotesDirectory : folders.initialNotesDirectory(),
    prepareInitialNotes: (_, folder, language) => folders.prepareInitialNotesDirectory(folder, language),
    remotePluginFolder: () => folders.remotePluginDirectory(),

    addSpellcheckWord: (_, word) => words.add(word),
    replaceSpellcheckWords: (_, list) => words.replace(list),
  })
}
