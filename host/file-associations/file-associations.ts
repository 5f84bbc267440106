import {basename, resolve} from "node:path"
import type {FileAssociationStatus} from "../../packages/core/channels/file-associations"
import type {Application} from "../../shell"
import {applicationsFolder, DesktopEntry} from "./desktop-entry"
import {WindowsRegistry} from "./windows-registry"

const extensions = [".md"]

/** An association that the application can change itself. */
interface Association {
  isEnabled(): Promise<boolean>
  setEnabled(enabled: boolean): Promise<void>
}

/** What starts the application: its program, with the script when that program is Node.js itself. */
function startCommand(programPath: string): string[] {
  const packed = process.env.APPIMAGE?.trim()
  if (packed) return [resolve(packed)]
  const isNode = /^node(\.exe)?$/i.test(basename(programPath))
  return isNode ? [programPath, resolve(process.argv[1]!)] : [resolve(programPath)]
}

type AssociatedApplication = Pick<Application, "isPackaged" | "programPath"> & {
  folders: Pick<Application["folders"], "home">
}

/** Whether the desktop offers the application for Markdown files, for the current user only. */
export class FileAssociations {
  private readonly association?: Association

  constructor(
    private readonly app: AssociatedApplication,
    private readonly platform: NodeJS.Platform = process.platform,
  ) {
    if (!app.isPackaged) return
    const command = startCommand(app.programPath)
    if (platform === "win32") this.association = new WindowsRegistry(command)
    if (platform === "linux")
      this.association = new DesktopEntry(applicationsFolder(app.folders.home), command)
  }

  async fileAssociationStatus(): Promise<FileAssociationStatus> {
    if (this.association) {
      const enabled = await this.association.isEnabled()
      return {supported: true, enabled, configurable: true, extensions}
    }
    const isMac = this.app.isPackaged && this.platform === "darwin"
    const detail = isMac
      ? "macOS manages this association through the installed application bundle"
      : this.app.isPackaged
        ? "File associations are not supported on this operating system"
        : "File associations are available in the installed application"
    return {supported: isMac, enabled: isMac, configurable: false, extensions, detail}
  }

  /** Changes nothing unless the list names Markdown files. Answers the status afterwards. */
  async setFileAssociation(forExtensions: unknown, enabled: boolean): Promise<FileAssociationStatus> {
    if (Array.isArray(forExtensions) && forExtensions.includes(".md"))
      await this.association?.setEnabled(enabled)
    return this.fileAssociationStatus()
  }
}
