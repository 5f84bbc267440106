/*
 * Connects the windows' requests to one FileAssociations object, made once at registration, which
 * reads or changes the association and answers its status. Opening the settings goes past that
 * object and depends on the real platform.
 */
import {execFile} from "node:child_process"
import {promisify} from "node:util"
import * as associations from "../../packages/core/channels/file-associations"
import type {Shell} from "../../shell"
import type {Ipc} from "../ipc"
import {applicationsFolder} from "./desktop-entry"
import {FileAssociations} from "./file-associations"

const run = promisify(execFile)

interface FileAssociationIpcOptions extends Pick<Shell, "app" | "desktop"> {
  ipc: Ipc
}

/** Lets windows see and change the association with Markdown files. */
export function registerFileAssociationIpc({ipc, app, desktop}: FileAssociationIpcOptions) {
  const fileAssociations = new FileAssociations(app)

  ipc.serve(associations, {
    fileAssociationStatus: () => fileAssociations.fileAssociationStatus(),
    // The list is passed on as it came, since setFileAssociation takes an unknown value and checks
    // it itself.
    setFileAssociation: (_, extensions, enabled) =>
      fileAssociations.setFileAssociation(extensions, Boolean(enabled)),
    // Linux gets the folder with the entries in place of a settings page. On other systems than
    // these three the call resolves without doing anything.
    async openFileAssociationSettings() {
      if (process.platform === "win32") {
        // The program ends with 1 although it has opened the page.
        await run("explorer.exe", ["ms-settings:defaultapps"]).catch(() => {})
      } else if (process.platform === "darwin") {
        await run("open", ["x-apple.systempreferences:com.apple.ExtensionsPreferences"])
      } else if (process.platform === "linux") {
        const error = await desktop.openPath(applicationsFolder(app.folders.home))
        // openPath reports a failure as text; throwing turns it into a failed request.
        if (error) throw new Error(error)
      }
    },
  })
}
