// npm run bench [-- word …]: runs the benchmarks whose path holds one of the words, all by default.
import {spawnSync} from "node:child_process"
import {readdirSync, rmSync} from "node:fs"
import {join, relative} from "node:path"
import {nodeBuild, outputFolder, root} from "./build.mjs"
import {prepare} from "./prepare.mjs"
import {useOwnTemporaryFolder} from "./temporary-folder.mjs"

await prepare()
const {build} = await import("vite")

useOwnTemporaryFolder()
const words = process.argv.slice(2)
const sources = ["app", "editor", "host", "packages", "plugins", "shell"].flatMap(folder =>
  readdirSync(join(root, folder), {recursive: true, encoding: "utf8"})
    .filter(path => path.endsWith(".bench.ts"))
    .map(path => join(root, folder, path)),
)
const chosen = sources.filter(
  path => !words.length || words.some(word => relative(root, path).includes(word)),
)
const entries = Object.fromEntries(
  chosen.map(path => [relative(root, path).replace(/\.ts$/, "").replaceAll(/[\\/]/g, "-"), path]),
)
if (!chosen.length) process.exit(0)

const folder = join(outputFolder, `bench-${process.pid}`)
const settings = nodeBuild(entries, folder)
// The build scripts find the project by where they stand, so they stay there.
settings.build.rolldownOptions.external = ["build", "pack-plugin", "prepare"].map(name =>
  join(root, `scripts/${name}.mjs`),
)
settings.build.rolldownOptions.makeAbsoluteExternalsRelative = false
await build(settings)
let failed = false
for (const name of Object.keys(entries)) {
  // A process each: no benchmark runs on a heap or a compiler that another one warmed.
  const {status} = spawnSync(process.execPath, ["--expose-gc", join(folder, `${name}.js`)], {
    stdio: "inherit",
    cwd: root,
  })
  failed ||= status !== 0
}
rmSync(folder, {recursive: true, force: true})
process.exit(failed ? 1 : 0)
