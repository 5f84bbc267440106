import {execFile} from "node:child_process"
import {promisify} from "node:util"
import * as associations from "../../packages/core/channels/file-associations"
import type {Host} from "../host"
import {applicationsFolder} from "./desktop-entry"
import {FileAssociations} from "./file-associations"

const run = promisify(execFile)

/** Lets windows see and change the association with Markdown files. */
export function registerFileAssociationIpc({ipc, shell}: Pick<Host, "ipc" | "shell">) {
  const fileAssociations = new FileAssociations(shell.app)

  ipc.handle(associations.fileAssociationStatus, () => fileAssociations.fileAssociationStatus())
  ipc.handle(associations.setFileAssociation, (_, extensions, enabled) =>
    fileAssociations.setFileAssociation(extensions, Boolean(enabled)),
  )
  ipc.handle(associations.openFileAssociationSettings, async () => {
    if (process.platform === "win32") {
      // The program ends with 1 although it has opened the page.
      await run("explorer.exe", ["ms-settings:defaultapps"]).catch(() => {})
    } else if (process.platform === "darwin") {
      await run("open", ["x-apple.systempreferences:com.apple.ExtensionsPreferences"])
    } else if (process.platform === "linux") {
      const error = await shell.desktop.openPath(applicationsFolder(shell.app.folders.home))
      if (error) throw new Error(error)
    }
  })
}
