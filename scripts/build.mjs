// Builds what is older than its sources.
// node scripts/build.mjs [host] [pages] [shell] [bundled-plugins]      builds the named parts, all by default
import {existsSync, mkdirSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync} from "node:fs"
import {join, resolve} from "node:path"
import {setTimeout as sleep} from "node:timers/promises"
import {fileURLToPath} from "node:url"
import {builders, outputFolder, root, walk, wantedPages} from "./bundles.mjs"
import {packShippedPlugins} from "./pack-plugin.mjs"

export {nodeBuild, outputFolder, pageBuild, root} from "./bundles.mjs"

const sourceFolders = {
  host: ["host", "shell", "packages", "config", "workers", "scripts"],
  pages: ["app", "editor", "companion", "workers", "packages", "config", "scripts"],
  /** What the shell shows and puts into pages; it works without the host. */
  shell: ["shell/pages", "shell/bridge", "scripts"],
  /** Named like the folder in which the host looks for them. */
  "bundled-plugins": ["plugins", "packages", "app/elements", "scripts"],
}

const isTest = path => /\.(test|bench)\.ts$/.test(path)

const stampOf = part => join(outputFolder, `${part}.stamp`)

function isStale(part) {
  const stamp = stampOf(part)
  if (!existsSync(stamp)) return true
  if (part === "pages" && wantedPages().some(page => !existsSync(join(outputFolder, part, page)))) return true
  const builtAt = statSync(stamp).mtimeMs
  if (statSync(join(root, "package-lock.json")).mtimeMs > builtAt) return true
  const isDevelopment = part === "pages" && wantedPages().some(page => page.startsWith("dev/"))
  for (const folder of [...sourceFolders[part], ...(isDevelopment ? ["dev"] : [])]) {
    const path = join(root, folder)
    if (!existsSync(path)) continue
    for (const file of walk(path)) if (!isTest(file) && statSync(file).mtimeMs > builtAt) return true
  }
  return false
}

/** Runs the work while no other process does the same. */
async function alone(work) {
  mkdirSync(outputFolder, {recursive: true})
  const lock = join(outputFolder, "build.lock")
  for (;;) {
    try {
      writeFileSync(lock, String(process.pid), {flag: "wx"})
      break
    } catch (error) {
      if (error.code !== "EEXIST") throw error
    }
    if (isAbandoned(lock)) rmSync(lock, {force: true})
    else await sleep(50)
  }
  try {
    return await work()
  } finally {
    rmSync(lock, {force: true})
  }
}

function isAbandoned(lock) {
  try {
    const owner = Number(readFileSync(lock, "utf8"))
    if (owner) process.kill(owner, 0)
    return false
  } catch (error) {
    return error.code === "ESRCH"
  }
}

/** Builds what is older than its sources. */
export async function buildStale(parts = Object.keys(sourceFolders)) {
  if (parts.some(isStale)) await alone(() => buildParts(parts.filter(isStale)))
}

async function buildParts(stale) {
  if (!stale.length) return
  console.log(`Building ${stale.join(" and ")} …`)
  const {build} = await import("vite")
  await Promise.all(
    stale.map(async part => {
      const startedAt = new Date()
      const outDir = join(outputFolder, part)
      await (part === "bundled-plugins" ? packShippedPlugins(outDir) : builders[part](build, outDir))
      writeFileSync(stampOf(part), "")
      // What changed during the build is stale still.
      utimesSync(stampOf(part), startedAt, startedAt)
    }),
  )
}

if (process.argv[1] && resolve(process.argv[1]) === fileURLToPath(import.meta.url)) {
  const parts = process.argv.slice(2)
  await buildStale(parts.length ? parts : undefined)
}
