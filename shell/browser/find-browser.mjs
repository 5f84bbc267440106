import {accessSync, constants, statSync} from "node:fs"
import {delimiter, join} from "node:path"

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
  ],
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

export const missingBrowser = process.env.FOLIVANT_BROWSER
  ? `FOLIVANT_BROWSER names no program: ${process.env.FOLIVANT_BROWSER}`
  : "Folivant needs Chromium, Google Chrome or Microsoft Edge: install one, or name its program in FOLIVANT_BROWSER."

/** The browser that shows the windows: the one named by FOLIVANT_BROWSER, else the first one installed. */
export function findBrowser() {
  if (process.env.FOLIVANT_BROWSER)
    return isProgram(process.env.FOLIVANT_BROWSER) ? process.env.FOLIVANT_BROWSER : undefined
  const folders = (process.env.PATH ?? "").split(delimiter).filter(Boolean)
  return [
    ...names.flatMap(name => folders.map(folder => join(folder, name))),
    ...(paths[process.platform] ?? []),
  ].find(isProgram)
}
