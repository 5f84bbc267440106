// Makes a fresh checkout ready: packages, a browser, a current build. Needs nothing but Node.js itself.
import {spawnSync} from "node:child_process"
import {accessSync, constants, existsSync, readFileSync, statSync, writeFileSync} from "node:fs"
import {delimiter, dirname, join, resolve} from "node:path"
import {fileURLToPath} from "node:url"

const root = resolve(dirname(fileURLToPath(import.meta.url)), "..")

/** Ends the run with one line that says what to do. */
export function fail(line) {
  console.error(line)
  process.exit(1)
}

function run(command, args, options = {}) {
  return (
    spawnSync(command, args, {cwd: root, stdio: "inherit", shell: process.platform === "win32", ...options})
      .status === 0
  )
}

function installPackages() {
  const lock = readFileSync(join(root, "package-lock.json"), "utf8")
  const stamp = join(root, "node_modules", ".installed-lock.json")
  if (existsSync(stamp) && readFileSync(stamp, "utf8") === lock) return
  console.log("Installing packages …")
  const command = existsSync(join(root, "node_modules")) ? "install" : "ci"
  if (!run("npm", [command, "--no-audit", "--no-fund", "--loglevel=error"]))
    fail("The packages could not be installed: see the lines above.")
  writeFileSync(stamp, readFileSync(join(root, "package-lock.json")))
}

const programNames = [
  "chromium",
  "chromium-browser",
  "google-chrome-stable",
  "google-chrome",
  "microsoft-edge-stable",
  "microsoft-edge",
]
const programPaths = {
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

/** The browser that shows the windows: the one named by FOLIVANT_BROWSER, else the first one installed. */
export function findBrowser() {
  if (process.env.FOLIVANT_BROWSER) return process.env.FOLIVANT_BROWSER
  const folders = (process.env.PATH ?? "").split(delimiter).filter(Boolean)
  const candidates = [
    ...programNames.flatMap(name => folders.map(folder => join(folder, name))),
    ...(programPaths[process.platform] ?? []),
  ]
  return candidates.find(isProgram)
}

function installBrowser() {
  if (findBrowser()) return
  const isDebianRoot = existsSync("/etc/debian_version") && process.getuid?.() === 0
  if (isDebianRoot) {
    console.log("Installing Chromium …")
    const options = {
      env: {...process.env, DEBIAN_FRONTEND: "noninteractive"},
      stdio: ["ignore", "ignore", "inherit"],
    }
    if (
      run("apt-get", ["update", "-qq"], options) &&
      run("apt-get", ["install", "-y", "-qq", "chromium"], options) &&
      findBrowser()
    )
      return
  }
  fail(
    "Folivant needs Chromium, Google Chrome or Microsoft Edge: install one, or name its program in FOLIVANT_BROWSER.",
  )
}

export async function prepare() {
  installPackages()
  installBrowser()
  const {buildStale} = await import("./build.mjs")
  await buildStale()
}
