// npm start [-- file …]: prepares what is missing, then runs the application.
import {spawn} from "node:child_process"
import {join} from "node:path"
import {allParts, outputFolder} from "./build.mjs"
import {prepare} from "./prepare.mjs"

await prepare(process.env.FOLIVANT_APP_PAGE ? allParts : undefined)
const child = spawn(process.execPath, [join(outputFolder, "host/main.cjs"), ...process.argv.slice(2)], {
  stdio: "inherit",
  // npm runs scripts in the project's folder; paths on the command line count from the user's.
  cwd: process.env.INIT_CWD,
  // The host asks for as many threads itself, which Windows doesn't heed any more by then.
  env: {UV_THREADPOOL_SIZE: "32", ...process.env},
})
// Windows would end the host at once, with the last words in it. It hears of Ctrl+C by itself and ends when it is ready.
const passOn = process.platform === "win32" ? () => {} : signal => child.kill(signal)
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, passOn)
child.on("exit", (code, signal) => process.exit(code ?? (signal ? 1 : 0)))
