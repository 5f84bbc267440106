/** The systems that paths and keys differ on. */
export type System = "windows" | "mac" | "linux"

interface Runtime {
  process?: {platform?: string}
  navigator?: {platform?: string; userAgent?: string}
}

function detectSystem({process, navigator}: Runtime): System {
  // Node's names; "darwin" holds "win", so they are compared whole.
  if (process?.platform)
    return process.platform === "win32" ? "windows" : process.platform === "darwin" ? "mac" : "linux"
  const browser = `${navigator?.platform} ${navigator?.userAgent}`
  return browser.includes("Win") ? "windows" : browser.includes("Mac") ? "mac" : "linux"
}

/** The system that this code runs on, in the host as in a page. */
export const thisSystem: System = detectSystem(globalThis as Runtime)
