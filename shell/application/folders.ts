/*
 * Works out from the platform, the environment and the home folder where data and documents
 * belong. It only names the folders and creates none.
 */
import {readFileSync} from "node:fs"
import {homedir, tmpdir} from "node:os"
import {join} from "node:path"
import type {ApplicationFolders} from "../types"

function settingsFolder(home: string) {
  if (process.platform === "win32") return process.env.APPDATA ?? join(home, "AppData", "Roaming")
  if (process.platform === "darwin") return join(home, "Library", "Application Support")
  // An empty variable counts as unset here, which ?? would not do.
  return process.env.XDG_CONFIG_HOME || join(home, ".config")
}

/** Linux desktops let users name this folder, often in their own language. */
function documentsFolder(home: string) {
  if (process.platform === "linux") {
    try {
      const names = readFileSync(join(settingsFolder(home), "user-dirs.dirs"), "utf8")
      // With the home /home/a, "$HOME/Texte" becomes /home/a/Texte. "$HOMES/x" stays as it is,
      // doesn't begin with a slash and so gives way to the usual name.
      const path = /^XDG_DOCUMENTS_DIR="(.+)"$/m.exec(names)?.[1]?.replace(/^\$HOME(?=\/|$)/, home)
      if (path?.startsWith("/")) return path
    } catch {} // no such file: the usual name
  }
  return join(home, "Documents")
}

export function applicationFolders(name: string, resources: string): ApplicationFolders {
  const home = homedir()
  return {
    userData: join(settingsFolder(home), name),
    documents: documentsFolder(home),
    home,
    temporary: tmpdir(),
    resources,
  }
}
