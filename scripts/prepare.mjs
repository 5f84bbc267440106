// Makes a fresh checkout ready: packages, a browser, a current build. Needs nothing but Node.js itself.
import {spawnSync} from "node:child_process"
import {existsSync, readFileSync, writeFileSync} from "node:fs"
import {dirname, join, resolve} from "node:path"
import {fileURLToPath} from "node:url"
import {findBrowser, missingBrowser} from "../shell/browser/find-browser.mjs"
import {isAnyStale} from "./build.mjs"

export {findBrowser}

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

function installBrowser() {
  if (findBrowser()) return
  const isDebianRoot = existsSync("/etc/debian_version") && process.getuid?.() === 0
  if (isDebianRoot && !process.env.FOLIVANT_BROWSER) {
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
  fail(missingBrowser)
}

/** @param parts of the build, by default all that ship */
export async function prepare(parts) {
  installPackages()
  installBrowser()
  // A process of its own gives back the gigabyte that a build takes.
  const build = [join(root, "scripts/build.mjs"), ...(parts ?? [])]
  if (isAnyStale(parts) && !run(process.execPath, build, {shell: false})) process.exit(1)
}
