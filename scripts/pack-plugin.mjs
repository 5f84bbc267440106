// Makes an installable package of a plugin's sources; plugins/README.md says what they are.
// npm run pack-plugin -- FOLDER [ARCHIVE.zip]      builds the package and answers where it is
import {createHash} from "node:crypto"
import {cpSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync} from "node:fs"
import {basename, join, relative, resolve, sep} from "node:path"
import {fileURLToPath} from "node:url"
import {applicationVersion, checks, componentPlugins, outputFolder, root, walk} from "./bundles.mjs"

/** What a window hands to the scripts of plugins, by the modules that they import. */
const sharedModules = {
  vue: "FolivantPluginHost.vue",
  "@qzlo/plugin-core": "FolivantPluginHost.core",
  /** The plugins that ship with the application know the module by its place. */
  [join(root, "packages/plugin-core/index.ts")]: "FolivantPluginHost.core",
}

const common = {configFile: false, root, logLevel: "warn", publicDir: false}

async function windowBuild(source, id, outDir) {
  return {
    ...common,
    plugins: await componentPlugins(),
    define: {"process.env.NODE_ENV": JSON.stringify("production")},
    build: {
      outDir,
      emptyOutDir: false,
      target: "chrome123",
      reportCompressedSize: false,
      lib: {
        entry: join(source, "plugin.ts"),
        formats: ["iife"],
        name: `FolivantPlugin_${id}`,
        fileName: () => "plugin.js",
        cssFileName: "style",
      },
      rolldownOptions: {
        checks,
        external: Object.keys(sharedModules),
        // An id with "-" is no identifier: the script sets a member of the global object.
        output: {extend: true, globals: sharedModules},
      },
    },
  }
}

const backendBuild = (source, entry, outDir) => ({
  ...common,
  ssr: {noExternal: true},
  build: {
    ssr: true,
    outDir,
    emptyOutDir: false,
    target: "node20",
    minify: false,
    rolldownOptions: {
      checks,
      input: join(source, "backend.ts"),
      output: {format: "cjs", entryFileNames: entry, codeSplitting: false},
    },
  },
})

/** Something that the plugin's author has to change; its message is all that they need. */
class PackingError extends Error {}

function readManifest(source) {
  const path = join(source, "manifest.json")
  if (!existsSync(path)) throw new PackingError(`There is no manifest.json in ${source}`)
  try {
    return JSON.parse(readFileSync(path, "utf8"))
  } catch (error) {
    throw new PackingError(`${path}: ${error.message}`)
  }
}

/** The places in the window for which a manifest promises a component of plugin.ts. */
const promisedExports = manifest => [
  "runtime",
  ...["sidebar", "settings", "background", "comparison"].filter(role => manifest[`${role}Entry`]),
]

/** Vite's build. What is wrong in the plugin's sources is all that its author wants to read. */
async function build(config) {
  const vite = await import("vite")
  return vite.build(config).catch(error => {
    throw new PackingError(error.message)
  })
}

async function buildViews(source, manifest, outDir) {
  if (!existsSync(join(source, "plugin.ts"))) {
    if (manifest.kind !== "theme") throw new PackingError(`There is no plugin.ts in ${source}`)
    // Every package has the file; nobody loads a theme's.
    writeFileSync(join(outDir, "plugin.js"), "")
    return
  }
  const outputs = await build(await windowBuild(source, manifest.id, outDir))
  const {exports} = [outputs].flat()[0].output.find(({isEntry}) => isEntry)
  const missing = promisedExports(manifest).filter(role => !exports.includes(role))
  if (missing.length) throw new PackingError(`plugin.ts has to export ${missing.join(", ")}`)
}

/** The host's own check of packages: what passes here can be installed. */
async function verify(folder) {
  const {runnerImport} = await import("vite")
  const path = join(root, "host/plugin-packages/verify-package.ts")
  const {module} = await runnerImport(path, {root, configFile: false, logLevel: "warn"})
  try {
    module.verifyPluginPackage(folder)
  } catch (error) {
    throw new PackingError(error.message)
  }
}

/**
 * Writes the package of the plugin whose sources lie in `source` into the folder `outDir`, which it empties.
 * Throws when the application would refuse it.
 */
export async function packPlugin(source, outDir) {
  const manifest = {
    version: applicationVersion(),
    packageFormat: "folivant-plugin-v1",
    runtimeEntry: "plugin.js",
    hostApiVersion: 1,
    ...readManifest(source),
  }
  rmSync(outDir, {recursive: true, force: true})
  mkdirSync(outDir, {recursive: true})
  await buildViews(source, manifest, outDir)
  if (manifest.backendEntry) await build(backendBuild(source, manifest.backendEntry, outDir))
  const files = join(source, "files")
  if (existsSync(files)) cpSync(files, outDir, {recursive: true})
  writeFileSync(join(outDir, "manifest.json"), `${JSON.stringify(manifest, null, 2)}\n`)
  writeChecksums(outDir)
  await verify(outDir)
  return manifest
}

const filesOf = folder =>
  [...walk(folder)].map(path => ({path, name: relative(folder, path).replaceAll(sep, "/")}))

/** Lists the digest of every file of a package, as the last step: whoever changes a file afterwards calls it again. */
export function writeChecksums(folder) {
  const list = join(folder, "checksums.json")
  rmSync(list, {force: true})
  const digest = path => createHash("sha256").update(readFileSync(path)).digest("hex")
  const checksums = Object.fromEntries(filesOf(folder).map(({path, name}) => [name, digest(path)]))
  writeFileSync(list, `${JSON.stringify(checksums, null, 2)}\n`)
}

/** The package as a ZIP archive, for the plugin market and for "Install ZIP". */
export async function zipPackage(folder) {
  const {zipSync} = await import("fflate")
  return zipSync(Object.fromEntries(filesOf(folder).map(({path, name}) => [name, readFileSync(path)])))
}

/** Packs the plugins that ship with the application, each into a folder of its name. */
export async function packShippedPlugins(outDir) {
  const folder = join(root, "plugins")
  rmSync(outDir, {recursive: true, force: true})
  const names = readdirSync(folder).filter(name => existsSync(join(folder, name, "manifest.json")))
  await Promise.all(names.map(name => packPlugin(join(folder, name), join(outDir, name))))
}

if (process.argv[1] && resolve(process.argv[1]) === fileURLToPath(import.meta.url)) {
  const [source, archive] = process.argv.slice(2)
  if (!source) {
    console.error("npm run pack-plugin -- FOLDER [ARCHIVE.zip]")
    process.exit(1)
  }
  // npm runs scripts in the project's folder; paths are meant from where the command was given.
  const place = path => resolve(process.env.INIT_CWD ?? "", path)
  const outDir = join(outputFolder, "packages", basename(place(source)))
  try {
    await packPlugin(place(source), outDir)
    if (archive) writeFileSync(place(archive), await zipPackage(outDir))
    console.log(archive ? place(archive) : outDir)
  } catch (error) {
    // What the author has to change needs no trace through this script.
    console.error(error instanceof PackingError ? error.message : error)
    process.exit(1)
  }
}
