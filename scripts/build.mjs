// Builds the host, its worker threads and the pages with one tool and one set of rules.
// node scripts/build.mjs [host] [pages] [shell]      builds the named parts, all by default
import {execFileSync} from "node:child_process"
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from "node:fs"
import {basename, dirname, join, resolve} from "node:path"
import {setTimeout as sleep} from "node:timers/promises"
import {fileURLToPath} from "node:url"

export const root = resolve(dirname(fileURLToPath(import.meta.url)), "..")

/** Where builds go. Another folder keeps parallel work in one checkout apart. */
export const outputFolder = resolve(root, process.env.FOLIVANT_DIST || "dist")

const sourceFolders = {
  host: ["host", "shell", "packages", "config", "scripts"],
  pages: ["app", "editor", "companion", "workers", "packages", "config", "scripts"],
  /** What the shell shows and puts into pages; it works without the host. */
  shell: ["shell/pages", "shell/bridge", "scripts"],
}

/** The pages that the application ships; pages under dev/ are built on demand. */
const shippedPages = ["app/index.html", "companion/index.html"]
const shellPages = ["dialog.html", "blank.html"]

const developmentPages = () => readdirSync(join(root, "dev")).map(name => `dev/${name}/index.html`)

/**
 * With them, the page that FOLIVANT_APP_PAGE names: a development run can show it in place of the application's.
 * Tests get all development pages: a build for one test must not take away the pages that another one shows.
 */
const wantedPages = () =>
  [
    ...new Set([
      ...shippedPages,
      process.env.FOLIVANT_APP_PAGE,
      ...(process.env.VITEST ? developmentPages() : []),
    ]),
  ].filter(page => page && existsSync(join(root, page)))

function* walk(folder) {
  for (const entry of readdirSync(folder, {withFileTypes: true})) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) yield* walk(path)
    else yield path
  }
}

const isTest = path => /\.(test|bench)\.ts$/.test(path)

function buildInfo() {
  const git = (...args) => {
    try {
      return execFileSync("git", args, {
        cwd: root,
        encoding: "utf8",
        stdio: ["ignore", "pipe", "ignore"],
      }).trim()
    } catch {
      return ""
    }
  }
  const {version} = JSON.parse(readFileSync(join(root, "package.json"), "utf8"))
  const gitCommit = git("rev-parse", "HEAD") || "0".repeat(40)
  const builtAt = new Date().toISOString()
  const mode = "release"
  return {
    schemaVersion: 1,
    mode,
    version,
    gitCommit,
    gitTags: git("tag", "--points-at", "HEAD").split("\n").filter(Boolean),
    gitDescribe: git("describe", "--tags", "--always"),
    dirty: git("status", "--porcelain") !== "",
    builtAt,
    buildId: [version, mode, gitCommit.slice(0, 12), builtAt.replace(/\D/g, "")].join("-"),
  }
}

/** Build settings for Node programs: the host, its workers, benchmarks. `entries` maps output names to sources. */
export function nodeBuild(entries, outDir) {
  return {
    configFile: false,
    root,
    logLevel: "warn",
    define: {__BUILD_INFO__: JSON.stringify(buildInfo())},
    ssr: {noExternal: ["ws"]},
    build: {
      ssr: true,
      outDir,
      emptyOutDir: true,
      target: "node20",
      minify: false,
      sourcemap: true,
      rolldownOptions: {
        input: entries,
        output: {entryFileNames: "[name].js", chunkFileNames: "chunks/[name]-[hash].js"},
      },
    },
  }
}

/** Build settings for pages, given as paths of HTML files below the project's root. */
export async function pageBuild(pages, outDir, {minify = true} = {}) {
  const {default: vue} = await import("@vitejs/plugin-vue")
  return {
    configFile: false,
    root,
    base: "./",
    logLevel: "warn",
    publicDir: false,
    plugins: [vue()],
    define: {
      __VUE_OPTIONS_API__: "true",
      __VUE_PROD_DEVTOOLS__: "false",
      __VUE_PROD_HYDRATION_MISMATCH_DETAILS__: "false",
    },
    worker: {format: "es", plugins: () => [vue()]},
    build: {
      outDir,
      emptyOutDir: true,
      target: "chrome120",
      minify,
      sourcemap: !minify,
      modulePreload: {polyfill: false},
      chunkSizeWarningLimit: 100_000,
      reportCompressedSize: false,
      rolldownOptions: {input: pages.map(page => join(root, page))},
    },
  }
}

const hostEntries = () => {
  const entries = {main: join(root, "host/startup/main.ts")}
  for (const path of walk(join(root, "host")))
    if (path.endsWith(".worker.ts")) entries[basename(path, ".ts")] = path
  return entries
}

/** Scripts that the shell puts into pages as text: one file each, without imports. */
const injectedScripts = ["bridge", "guard", "dictionary"]

const injectedBuild = (name, outDir) => ({
  configFile: false,
  root,
  logLevel: "warn",
  publicDir: false,
  build: {
    outDir,
    emptyOutDir: false,
    target: "chrome120",
    reportCompressedSize: false,
    chunkSizeWarningLimit: 1000,
    rolldownOptions: {
      input: join(root, `shell/pages/inject/${name}.ts`),
      output: {format: "iife", entryFileNames: "[name].js"},
    },
  },
})

/** Images and texts that the host reads while it runs. They lie beside its scripts, whatever folder they come from. */
function copyHostFiles(outDir) {
  for (const path of walk(join(root, "host")))
    if (/\.(png|md)$/.test(path)) copyFileSync(path, join(outDir, basename(path)))
}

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

/** How each part is made. */
const builders = {
  async host(build, outDir) {
    await build(nodeBuild(hostEntries(), outDir))
    copyHostFiles(outDir)
  },
  async pages(build, outDir) {
    await build(await pageBuild(wantedPages(), outDir))
  },
  async shell(build, outDir) {
    const folder = join(root, "shell/pages")
    await build({
      ...(await pageBuild(
        shellPages.map(page => `shell/pages/${page}`),
        outDir,
      )),
      root: folder,
    })
    await Promise.all(injectedScripts.map(name => build(injectedBuild(name, join(outDir, "inject")))))
  },
}

async function buildParts(stale) {
  if (!stale.length) return
  console.log(`Building ${stale.join(" and ")} …`)
  const {build} = await import("vite")
  await Promise.all(
    stale.map(async part => {
      const startedAt = new Date()
      await builders[part](build, join(outputFolder, part))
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
