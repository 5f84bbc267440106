// npm test [-- file …]: prepares what is missing, then runs the tests.
import {spawnSync} from "node:child_process"
import {packageProgram} from "./bundles.mjs"
import {prepare} from "./prepare.mjs"

await prepare()
const {status} = spawnSync(packageProgram("vitest"), ["run", ...process.argv.slice(2)], {
  stdio: "inherit",
  shell: process.platform === "win32",
})
process.exit(status ?? 1)
