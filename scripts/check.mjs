// npm run check [-- --fix]: types of every environment, lint rules and format, side by side.
import {spawn} from "node:child_process"

const fix = process.argv.includes("--fix") ? ["--write"] : []
const checks = {
  "lint and format": ["biome", "check", "--error-on-warnings", ...fix],
  "types of packages/": ["tsc", "-p", "packages"],
  "types of host/ and shell/": ["tsc", "-p", "host"],
  "types of app/ and editor/": ["vue-tsc", "-p", "app"],
  "types of the tests": ["vue-tsc", "-p", "testing"],
}

const results = await Promise.all(
  Object.entries(checks).map(
    ([name, [program, ...args]]) =>
      new Promise(resolve => {
        const child = spawn("npx", [program, ...args], {shell: process.platform === "win32"})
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
