// npm run check [-- --fix]: types of every environment, lint rules and format, side by side.
import {spawn} from "node:child_process"
import {join} from "node:path"
import {outputFolder, root} from "./bundles.mjs"

const fix = process.argv.includes("--fix") ? ["--write"] : []
/** By the compiler that is ten times as fast; it doesn't know components. */
const types = project => ["typescript-native/bin/tsc", "-p", project]
/** Remembers what it found, so that the next run looks at changed files only. */
const componentTypes = project => [
  "vue-tsc/bin/vue-tsc.js",
  "-p",
  project,
  "--incremental",
  "--tsBuildInfoFile",
  join(outputFolder, "types", `${project}.json`),
]
const checks = {
  "lint and format": ["@biomejs/biome/bin/biome", "check", "--error-on-warnings", ...fix],
  "types of packages/": types("packages"),
  "types of host/ and shell/": types("host"),
  "types of app/ and editor/": componentTypes("app"),
  "types of the tests": types("testing"),
}

const results = await Promise.all(
  Object.entries(checks).map(
    ([name, [script, ...args]]) =>
      new Promise(resolve => {
        const child = spawn(process.execPath, [join(root, "node_modules", script), ...args], {cwd: root})
        let output = ""
        child.stdout.on("data", text => (output += text))
        child.stderr.on("data", text => (output += text))
        child.on("close", code => {
          console.log(`${code ? "✗" : "✓"} ${name}`)
          if (code) console.log(output)
          resolve(code)
        })
      }),
  ),
)
process.exit(results.some(Boolean) ? 1 : 0)
