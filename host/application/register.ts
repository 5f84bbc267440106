/*
 * Binds the application channels to one ApplicationFolders and one SpellcheckWords, both built
 * here from the shell. The handlers pass on what they receive, and the methods behind them check
 * it. The stored words start loading while the handlers for changing them are still to be
 * registered.
 */
import {join} from "node:path"
import * as application from "../../packages/core/channels/application"
import type {Host} from "../host"
import {StateFile} from "../state-file"
import {ApplicationFolders} from "./application-folders"
import {SpellcheckWords} from "./spellcheck-words"

/** Answers where things are, prepares the first notes folder and keeps the user's own words. */
export function registerApplicationIpc({ipc, shell}: Pick<Host, "ipc" | "shell">) {
  const {app} = shell
  const folders = new ApplicationFolders({app, welcomeNotes: join(app.folders.resources, "host")})
  ipc.handle(application.initialLanguage, () => folders.initialLanguage())
  ipc.handle(application.userDataFolder, () => folders.userDataFolder())
  ipc.handle(application.initialNotesFolder, (_, builtIn) =>
    builtIn === true ? folders.defaultNotesDirectory : folders.initialNotesDirectory(),
  )
  ipc.handle(application.prepareInitialNotes, (_, folder, language) =>
    folders.prepareInitialNotesDirectory(folder, language),
  )
  ipc.handle(application.remotePluginFolder, () => folders.remotePluginDirectory())

  const file = new StateFile(join(folders.appConfig, "spellcheck-whitelist.json"))
  const words = new SpellcheckWords(file, list => shell.spelling.setWords(list))
  // Not awaited: reading handles its own failures, and both word requests wait for this same load
  // before they change anything.
  void words.load()
  ipc.handle(application.addSpellcheckWord, (_, word) => words.add(word))
  // Rejects a value that isn't an array of strings, before the stored list is touched.
  ipc.handle(application.replaceSpellcheckWords, (_, list) => words.replace(list))
}
