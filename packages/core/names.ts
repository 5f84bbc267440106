import {type System, thisSystem} from "./system"

/** What Windows keeps for devices, with any ending: whoever reads "aux.md" there waits for ever. */
export const deviceNames = ["con", "prn", "aux", "nul", "com[0-9]", "lpt[0-9]"]

const pattern = new RegExp(`^(?:${deviceNames.join("|")}) *(?:\\.|$)`, "i")

export const isDeviceName = (name: string, system: System = thisSystem) =>
  system === "windows" && pattern.test(name)

/** Whether a typed text can name one entry of a folder, rather than lead elsewhere. */
export function isValidName(name: string, system: System = thisSystem): boolean {
  if (name === "." || name === ".." || name.includes("/") || name.includes("\0")) return false
  return system !== "windows" || !(/[\\<>:"|?*]|[. ]$/.test(name) || isDeviceName(name, system))
}
