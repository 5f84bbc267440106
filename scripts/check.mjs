// npm run check [-- --fix]: types of every environment, lint rules and format, side by side.
import {spawn} from "node:child_process"
import {join} from "node:path"
import {outputFolder, packageProgram} from "./bundles.mjs"

const fix = process.argv.includes("--fix") ? ["--write"] : []
/** Remembers what it found, so that the next run looks at changed files only. */
const types = (program, project) => [
  program,
  ...["-p", project, "--incremental", "--tsBuildInfoFile", join(outputFolder, "types", `${project}.json`)],
]
const checks = {
  "lint and format": ["biome", "check", "--error-on-warnings", ...fix],
  "types of packages/": types("tsc", "packages"),
  "types of host/ and shell/": types("tsc", "host"),
  "types of app/ and editor/": types("vue-tsc", "app"),
  "types of the tests": types("vue-tsc", "testing"),
}

const results = await Promise.all(
  Object.entries(checks).map(
    ([name, [program, ...args]]) =>
      new Promise(resolve => {
        const child = spawn(packageProgram(program), args, {shell: process.platform === "win32"})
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
