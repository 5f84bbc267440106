import {execFile} from "node:child_process"
import {mkdir, rm, stat, writeFile} from "node:fs/promises"
import {dirname, join} from "node:path"
import {promisify} from "node:util"

const run = promisify(execFile)

/** The folder in which a Linux desktop looks for the user's own programs. */
export function applicationsFolder(home: string, {XDG_DATA_HOME}: NodeJS.ProcessEnv = process.env) {
  return join(XDG_DATA_HOME?.trim() || join(home, ".local", "share"), "applications")
}

const quote = (path: string) => `"${path.replaceAll("%", "%%").replace(/[\\"`$]/g, "\\$&")}"`

/** @param command the program, and what it needs to be given to start the application */
export function desktopEntryText(command: string[]) {
  const lines = [
    "[Desktop Entry]",
    "Version=1.0",
    "Type=Application",
    "Name=Folivant",
    "Comment=Markdown editor and workspace",
    `Exec=${command.map(quote).join(" ")} %F`,
    "Icon=accessories-text-editor",
    "Terminal=false",
    "Categories=Office;TextEditor;",
    "MimeType=text/markdown;",
    "StartupWMClass=Folivant",
    "NoDisplay=false",
  ]
  return `${lines.join("\n")}\n`
}

/** The association of a Linux desktop: an entry that names the application as a program for Markdown files. */
export class DesktopEntry {
  readonly path: string

  constructor(
    applications: string,
    private readonly command: string[],
  ) {
    this.path = join(applications, "folivant.desktop")
  }

  isEnabled() {
    return stat(this.path).then(
      status => status.isFile(),
      () => false,
    )
  }

  async setEnabled(enabled: boolean) {
    const folder = dirname(this.path)
    if (enabled) {
      await mkdir(folder, {recursive: true})
      await writeFile(this.path, desktopEntryText(this.command), {mode: 0o644})
    } else await rm(this.path, {force: true})
    await run("update-desktop-database", [folder]).catch(() => {}) // not on every desktop
  }
}
