// Makes an installable package of a plugin's sources.
// npm run pack-plugin -- plugins/NAME [ARCHIVE.zip]      builds the package and answers where it is
//
// A plugin's folder holds
//   manifest.json   without what is the same for every package; the version is the application's by default
//   plugin.ts       exports the components that the window shows: `runtime`, `sidebar`, `settings`, …
//   backend.ts      exports `run`; built when the manifest names a `backendEntry`
//   files/          icons, templates, style sheets of themes: go into the package as they are
import {createHash} from "node:crypto"
import {cpSync, existsSync, readdirSync, readFileSync, rmSync, writeFileSync} from "node:fs"
import {basename, join, relative, resolve, sep} from "node:path"
import {fileURLToPath} from "node:url"
import {applicationVersion, checks, outputFolder, root, walk} from "./bundles.mjs"

const readJson = path => JSON.parse(readFileSync(path, "utf8"))

/** What a window hands to the scripts of plugins, by the modules that they import. */
const sharedModules = {
  vue: "FolivantPluginHost.vue",
  [join(root, "packages/plugin-core/index.ts")]: "FolivantPluginHost.core",
}

const common = {configFile: false, root, logLevel: "warn", publicDir: false}

async function windowBuild(source, id, outDir) {
  const {default: vue} = await import("@vitejs/plugin-vue")
  return {
    ...common,
    plugins: [vue({isProduction: true})],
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

/** Writes the package of the plugin whose sources lie in `source` into the folder `outDir`, which it empties. */
export async function packPlugin(source, outDir) {
  const {build} = await import("vite")
  const manifest = {
    version: applicationVersion(),
    packageFormat: "folivant-plugin-v1",
    runtimeEntry: "plugin.js",
    hostApiVersion: 1,
    ...readJson(join(source, "manifest.json")),
  }
  rmSync(outDir, {recursive: true, force: true})
  await build(await windowBuild(source, manifest.id, outDir))
  if (manifest.backendEntry) await build(backendBuild(source, manifest.backendEntry, outDir))
  const files = join(source, "files")
  if (existsSync(files)) cpSync(files, outDir, {recursive: true})
  writeFileSync(join(outDir, "manifest.json"), `${JSON.stringify(manifest, null, 2)}\n`)
  writeChecksums(outDir)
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
  const names = existsSync(folder) ? readdirSync(folder) : []
  await Promise.all(names.map(name => packPlugin(join(folder, name), join(outDir, name))))
}

if (process.argv[1] && resolve(process.argv[1]) === fileURLToPath(import.meta.url)) {
  const [source, archive] = process.argv.slice(2)
  if (!source) {
    console.error("npm run pack-plugin -- FOLDER [ARCHIVE.zip]")
    process.exit(1)
  }
  const outDir = join(outputFolder, "packages", basename(resolve(source)))
  await packPlugin(resolve(source), outDir)
  if (archive) writeFileSync(archive, await zipPackage(outDir))
  console.log(archive ?? outDir)
}
