import {accessSync, constants, readFileSync, realpathSync, statSync} from "node:fs"
import {homedir} from "node:os"
import {basename, delimiter, join} from "node:path"

// Plain JavaScript, because the preparation of a fresh checkout uses it before anything is built.

const names = [
  "chromium",
  "chromium-browser",
  "google-chrome-stable",
  "google-chrome",
  "microsoft-edge-stable",
  "microsoft-edge",
]

const paths = {
  darwin: [
    "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
    "/Applications/Chromium.app/Contents/MacOS/Chromium",
    "/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge",
  ].flatMap(path => [path, join(homedir(), path)]),
  win32: ["ProgramFiles", "ProgramFiles(x86)", "LocalAppData"].flatMap(name =>
    [
      "Google\\Chrome\\Application\\chrome.exe",
      "Chromium\\Application\\chrome.exe",
      "Microsoft\\Edge\\Application\\msedge.exe",
    ].map(path => join(process.env[name] ?? "", path)),
  ),
}

const isProgram = path => {
  try {
    accessSync(path, constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false
  }
}

/** Whether a program comes as a snap, as Ubuntu's own Chromium does; there a script in the usual place starts it. */
function isSnap(program) {
  if (basename(realpathSync(program)) === "snap") return true
  const isScript = statSync(program).size < 10_000
  return isScript && readFileSync(program, "latin1").includes("/snap/bin/")
}

/** The only folder in which a browser from a snap may write; nothing for others, which write anywhere. */
export const snapFolder = program => (isSnap(program) ? join(homedir(), "snap/chromium/common") : undefined)

export const missingBrowser = process.env.FOLIVANT_BROWSER
  ? `FOLIVANT_BROWSER names no program: ${process.env.FOLIVANT_BROWSER}`
  : "Folivant needs Chromium, Google Chrome or Microsoft Edge: install one, or name its program in FOLIVANT_BROWSER."

/**
 * The browser that shows the windows: the one named by FOLIVANT_BROWSER, else the first one installed. One from a snap
 * comes last, since it sees only some of the user's files.
 */
export function findBrowser() {
  if (process.env.FOLIVANT_BROWSER)
    return isProgram(process.env.FOLIVANT_BROWSER) ? process.env.FOLIVANT_BROWSER : undefined
  const folders = (process.env.PATH ?? "").split(delimiter).filter(Boolean)
  const programs = [
    ...names.flatMap(name => folders.map(folder => join(folder, name))),
    ...(paths[process.platform] ?? []),
  ].filter(isProgram)
  return programs.find(program => !isSnap(program)) ?? programs[0]
}
