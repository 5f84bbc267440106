// Builds what is older than its sources.
// node scripts/build.mjs [PART …]      builds the named parts of those below, by default all that ship
import {existsSync, mkdirSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync} from "node:fs"
import {join, resolve} from "node:path"
import {setTimeout as sleep} from "node:timers/promises"
import {fileURLToPath} from "node:url"
import {builders, outputFolder, root, walk} from "./bundles.mjs"
import {packShippedPlugins} from "./pack-plugin.mjs"

export {nodeBuild, outputFolder, pageBuild, root} from "./bundles.mjs"

const pageFolders = ["app", "editor", "companion", "workers", "packages", "config", "scripts"]

const sourceFolders = {
  host: ["host", "shell", "packages", "config", "workers", "scripts"],
  pages: pageFolders,
  /** What the shell shows and puts into pages; it works without the host. */
  shell: ["shell/pages", "shell/bridge", "scripts"],
  /** Named like the folder in which the host looks for them. */
  "bundled-plugins": ["plugins", "packages", "app/elements", "scripts"],
  /** Pages that don't ship. */
  development: [...pageFolders, "dev"],
}

export const allParts = Object.keys(sourceFolders)
const shippedParts = allParts.filter(part => part !== "development")

const isTest = path => /\.(test|bench)\.ts$/.test(path)

const stampOf = part => join(outputFolder, `${part}.stamp`)

function isStale(part) {
  const stamp = stampOf(part)
  if (!existsSync(stamp)) return true
  const builtAt = statSync(stamp).mtimeMs
  if (statSync(join(root, "package-lock.json")).mtimeMs > builtAt) return true
  for (const folder of sourceFolders[part]) {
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

export const isAnyStale = (parts = shippedParts) => parts.some(isStale)

/** Builds what is older than its sources, by default of all that ships. */
export async function buildStale(parts = shippedParts) {
  if (isAnyStale(parts)) await alone(() => buildParts(parts.filter(isStale)))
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
