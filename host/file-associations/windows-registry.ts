/*
 * Registers the application for Markdown files by running reg.exe once for each value, all below
 * the current user's hive. Enabling writes the whole list from registryEntries; disabling deletes
 * the values that offer the application. The state isn't remembered here: isEnabled asks the
 * registry again on each call, and looks at the one value under OPEN_WITH.
 */
import {execFile} from "node:child_process"
import {promisify} from "node:util"

const run = promisify(execFile)
const quiet = {windowsHide: true, encoding: "utf8"} as const

const CLASSES = "HKCU\\Software\\Classes"
/**
 * Has no HKCU in front because it is also written as data under RegisteredApplications, where
 * Windows expects a path relative to the hive. Uses as a key add the prefix.
 */
const CAPABILITIES = "Software\\Folivant\\Capabilities"
/**
 * Stands in three places that must agree: as a class key with the open command, as a value name
 * under OPEN_WITH, and as the data for .md under FileAssociations.
 */
const PROG_ID = "Folivant.Markdown"
const APPLICATION = `${CLASSES}\\Applications\\Folivant.exe`
const OPEN_WITH = `${CLASSES}\\.md\\OpenWithProgids`

/** Name "" stands for a key's default value. */
type Entry = [key: string, name: string, type: "REG_SZ" | "REG_NONE", data?: string]

function registryEntries(command: string[]): Entry[] {
  const icon = `"${command[0]}",0`
  // A command of C:\F\app.exe becomes "C:\F\app.exe" "%1". The quotes keep a path with spaces in
  // one piece, and Windows puts the opened file's path in place of %1.
  const open = [...command, "%1"].map(part => `"${part.replaceAll('"', '\\"')}"`).join(" ")
  return [
    [`${CLASSES}\\${PROG_ID}`, "", "REG_SZ", "Markdown Document"],
    [`${CLASSES}\\${PROG_ID}\\DefaultIcon`, "", "REG_SZ", icon],
    [`${CLASSES}\\${PROG_ID}\\shell\\open\\command`, "", "REG_SZ", open],
    [APPLICATION, "FriendlyAppName", "REG_SZ", "Folivant"],
    [`${APPLICATION}\\DefaultIcon`, "", "REG_SZ", icon],
    [`${APPLICATION}\\shell\\open\\command`, "", "REG_SZ", open],
    [OPEN_WITH, PROG_ID, "REG_NONE"],
    [`${APPLICATION}\\SupportedTypes`, ".md", "REG_NONE"],
    [`HKCU\\${CAPABILITIES}`, "ApplicationName", "REG_SZ", "Folivant"],
    [`HKCU\\${CAPABILITIES}`, "ApplicationDescription", "REG_SZ", "Markdown editor and workspace"],
    [`HKCU\\${CAPABILITIES}\\FileAssociations`, ".md", "REG_SZ", PROG_ID],
    ["HKCU\\Software\\RegisteredApplications", "Folivant", "REG_SZ", CAPABILITIES],
  ]
}

/**
 * Rejects when reg.exe ends with another code than 0. No shell stands between, so %1 arrives as it
 * is.
 */
const reg = (...args: string[]) => run("reg.exe", args, quiet)

/** Entries in the user's part of the Windows registry that offer the application for Markdown files. */
export class WindowsRegistry {
  constructor(private readonly command: string[]) {}

  isEnabled() {
    // A missing key or value makes the query fail, which counts as not enabled.
    return reg("query", OPEN_WITH, "/v", PROG_ID).then(
      ({stdout}) => stdout.includes(PROG_ID),
      () => false,
    )
  }

  /**
   * A failed registration rejects, while failed deletions are swallowed in unregister.
   */
  async setEnabled(enabled: boolean) {
    await (enabled ? this.register() : this.unregister())
    await run("ie4uinit.exe", ["-show"], quiet).catch(() => {}) // icons follow at the next log-in then
  }

  private async register() {
    // The values don't depend on each other's order, since reg add creates missing parent keys.
    await Promise.all(
      registryEntries(this.command).map(([key, name, type, data]) =>
        reg(
          "add",
          key,
          ...(name ? ["/v", name] : ["/ve"]),
          "/t",
          type,
          ...(data === undefined ? [] : ["/d", data]),
          "/f",
        ),
      ),
    )
  }

  private async unregister() {
    // Errors are dropped because a value may be gone already, as when disabling twice.
    const remove = (key: string, ...what: string[]) => reg("delete", key, ...what, "/f").catch(() => {})
    await Promise.all([
      remove(OPEN_WITH, "/v", PROG_ID),
      remove(`${APPLICATION}\\SupportedTypes`, "/v", ".md"),
      remove(`HKCU\\${CAPABILITIES}\\FileAssociations`, "/v", ".md"),
      remove("HKCU\\Software\\RegisteredApplications", "/v", "Folivant"),
    ])
    // Takes the whole key with its subkeys, so it comes after the deletion inside it and after the
    // RegisteredApplications value that points to it.
    await remove(`HKCU\\${CAPABILITIES}`)
  }
}
