// How the host, its worker threads, the pages and the shell's own pages are bundled: one tool, one set of rules.
import {execFileSync} from "node:child_process"
import {createHash} from "node:crypto"
import {copyFileSync, readdirSync, readFileSync, rmSync, writeFileSync} from "node:fs"
import {basename, dirname, join, relative, resolve} from "node:path"
import {fileURLToPath} from "node:url"

export const root = resolve(dirname(fileURLToPath(import.meta.url)), "..")

/** Where builds go. Another folder keeps parallel work in one checkout apart. */
export const outputFolder = resolve(root, process.env.FOLIVANT_DIST || "dist")

const shippedPages = ["app/index.html", "app/theme-preview-generator.html", "companion/index.html"]
const shellPages = ["dialog.html", "blank.html"]

/** Those that show one part alone, for development, tests and benchmarks. */
const developmentPages = () =>
  [...walk(join(root, "dev"))].filter(path => path.endsWith(".html")).map(path => relative(root, path))

export function* walk(folder) {
  for (const entry of readdirSync(folder, {withFileTypes: true})) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) yield* walk(path)
    else yield path
  }
}

export const applicationVersion = () => JSON.parse(readFileSync(join(root, "package.json"), "utf8")).version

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
  const version = applicationVersion()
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

/** A busy machine is no reason for a warning, nor are cycles within a library. */
export const checks = {pluginTimings: false, ineffectiveChunkOptimization: false}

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
        checks,
        input: entries,
        output: {entryFileNames: "[name].js", chunkFileNames: "chunks/[name]-[hash].js"},
      },
    },
  }
}

/**
 * For a page that is built alone: parts of several pages would carry the styles of one to the others. Scripts of
 * several hundred kilobytes, read side by side, are there in half the time that one large script takes.
 */
const sideBySide = {
  codeSplitting: {groups: [{name: "start", tags: ["$initial"], maxSize: 700_000}]},
  strictExecutionOrder: true,
}

/** Names the scripts that stand in a page itself in its policy, which allows no others there. */
const ownScripts = {
  name: "own-scripts",
  transformIndexHtml: {
    order: "post",
    handler: html =>
      html.replace("'own-scripts'", () =>
        Array.from(html.matchAll(/<script>([\s\S]*?)<\/script>/g), ([, script]) => {
          const hash = createHash("sha256").update(script).digest("base64")
          return `'sha256-${hash}'`
        }).join(" "),
      ),
  },
}

/**
 * The control library asks a reactive set whether it has the element of a dialog or menu. Vue remembers each element
 * that was asked for, and so all that ever lay in one. What looks through the set's members is told of changes as well.
 */
const forgetClosedLayers = {
  name: "forget-closed-layers",
  transform: {
    filter: {id: /reka-ui\/dist\/DismissableLayer\/DismissableLayer\.js$/},
    handler(code) {
      const layers = "context.layersWithOutsidePointerEventsDisabled"
      const asked = `${layers}.has(layer)`
      if (!code.includes(asked)) this.error("The library does it in another way now: is this still needed?")
      return code.replace(asked, `[...${layers}].includes(layer)`)
    },
  },
}

/** What builds Vue components as they ship, also when a test run builds, which has an environment of its own. */
export async function componentPlugins() {
  const {default: vue} = await import("@vitejs/plugin-vue")
  return [vue({isProduction: true}), forgetClosedLayers]
}

/** Build settings for pages, given as paths of HTML files below the project's root. */
export async function pageBuild(pages, outDir, {minify = true, emptyOutDir = true} = {}) {
  return {
    configFile: false,
    root,
    base: "./",
    logLevel: "warn",
    publicDir: false,
    plugins: [...(await componentPlugins()), ownScripts],
    define: {
      "process.env.NODE_ENV": JSON.stringify("production"),
      __VUE_OPTIONS_API__: "true",
      __VUE_PROD_DEVTOOLS__: "false",
      __VUE_PROD_HYDRATION_MISMATCH_DETAILS__: "false",
    },
    // One file each: what draws diagrams runs where no other file can be read.
    worker: {format: "es", rolldownOptions: {checks, output: {codeSplitting: false}}},
    build: {
      outDir,
      emptyOutDir,
      // The first that knows light-dark(): what stands in for it below needs colour schemes fixed at build time.
      target: "chrome123",
      minify,
      modulePreload: {polyfill: false},
      chunkSizeWarningLimit: 100_000,
      reportCompressedSize: false,
      rolldownOptions: {
        checks,
        input: pages.map(page => join(root, page)),
        output: pages.length === 1 ? sideBySide : {},
      },
    },
  }
}

const hostEntries = () => {
  const entries = {
    main: join(root, "host/startup/main.ts"),
    "plugin-backend": join(root, "workers/plugin-backend.ts"),
  }
  for (const path of walk(join(root, "host")))
    if (path.endsWith(".worker.ts")) entries[basename(path, ".ts")] = path
  return entries
}

/** Scripts that the shell puts into pages as text: one file each, without imports. */
const injectedScripts = ["bridge", "guard", "frame-keys"]

const injectedBuild = (name, outDir) => ({
  configFile: false,
  root,
  logLevel: "warn",
  publicDir: false,
  build: {
    outDir,
    emptyOutDir: false,
    target: "chrome123",
    reportCompressedSize: false,
    chunkSizeWarningLimit: 1000,
    rolldownOptions: {
      checks,
      input: join(root, `shell/pages/inject/${name}.ts`),
      output: {format: "iife", entryFileNames: "[name].js"},
    },
  },
})

/** Images and texts that the host reads while it runs, and its first script. They lie beside its scripts, whatever folder they come from. */
function copyHostFiles(outDir) {
  for (const path of walk(join(root, "host")))
    if (/\.(png|md|cjs)$/.test(path)) copyFileSync(path, join(outDir, basename(path)))
}

/** The spelling dictionary as pages read it. The package's own module needs Node.js. */
function writeDictionary(path) {
  const read = ending => readFileSync(join(root, `node_modules/dictionary-en/index.${ending}`), "utf8")
  writeFileSync(path, JSON.stringify({affixes: read("aff"), words: read("dic")}))
}

/** How each part is made. */
export const builders = {
  async host(build, outDir) {
    await build(nodeBuild(hostEntries(), outDir))
    copyHostFiles(outDir)
  },
  async pages(build, outDir) {
    rmSync(outDir, {recursive: true, force: true})
    // Page by page: each then starts as fast as it can.
    await Promise.all(
      shippedPages.map(async page => build(await pageBuild([page], outDir, {emptyOutDir: false}))),
    )
  },
  async development(build, outDir) {
    await build(await pageBuild(developmentPages(), outDir, {minify: false}))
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
    writeDictionary(join(outDir, "inject/dictionary.json"))
  },
}
