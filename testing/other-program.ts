import {execFile} from "node:child_process"
import {promisify} from "node:util"

/** Has another program do something in a folder; `fs` is at hand there. */
export const otherProgram = (folder: string, script: string) =>
  promisify(execFile)(process.execPath, ["-e", `const fs = require("node:fs"); ${script}`], {cwd: folder})
