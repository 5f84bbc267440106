// npm test [-- file …]: prepares what is missing, then runs the tests.
import {spawnSync} from "node:child_process"
import {join} from "node:path"
import {allParts, root} from "./build.mjs"
import {prepare} from "./prepare.mjs"

await prepare(allParts)
const program = join(root, "node_modules/vitest/vitest.mjs")
const {status} = spawnSync(process.execPath, [program, "run", ...process.argv.slice(2)], {stdio: "inherit"})
process.exit(status ?? 1)
