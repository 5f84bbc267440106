import {spawn} from "node:child_process"
import {existsSync} from "node:fs"
import {dirname} from "node:path"

/** Openers that run in the foreground never end; one that fails does so sooner than this, in milliseconds. */
const patience = 2000

/** The system's own opener. Arguments go to it as they are; no shell reads them. */
const openers: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: ["open"],
  win32: ["rundll32", "url.dll,FileProtocolHandler"],
}

/** Runs a program that outlives the application. Answers the error's text, empty on success. */
function run([program, ...args]: string[]): Promise<string> {
  return new Promise(resolve => {
    const child = spawn(program!, args, {detached: true, stdio: ["ignore", "ignore", "pipe"]})
    let output = ""
    child.stderr.on("data", text => (output += text))
    const finish = (error: string) => {
      clearTimeout(timer)
      child.stderr.destroy()
      child.unref()
      resolve(error)
    }
    const timer = setTimeout(finish, patience, "")
    child.on("error", error => finish(error.message))
    child.on("close", code => finish(code ? output.trim() || `${program} failed with code ${code}` : ""))
  })
}

const open = (target: string) => run([...(openers[process.platform] ?? ["xdg-open"]), target])

export async function openAddress(url: string) {
  if (!/^(https?|mailto|tel):/i.test(url)) throw new Error(`Not a web, mail or telephone address: ${url}`)
  const error = await open(new URL(url).href)
  if (error) throw new Error(error)
}

export async function openPath(path: string) {
  return existsSync(path) ? open(path) : `There is no file or folder "${path}".`
}

/** Shows a file in the file manager, where that is possible selected. */
export async function revealFile(path: string, showItem: (path: string) => Promise<boolean>) {
  if (process.platform === "darwin") await run(["open", "-R", path])
  else if (process.platform === "win32") await run(["explorer", `/select,${path}`])
  else if (!(await showItem(path))) await open(dirname(path))
}
