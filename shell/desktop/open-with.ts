import {spawn} from "node:child_process"
import {existsSync} from "node:fs"
import {dirname} from "node:path"

/** Openers that run in the foreground never end; one that fails does so sooner than this, in milliseconds. */
const patience = 2000

/** A program and its arguments, which it gets as they are: no shell reads them. */
export type Command = [program: string, ...args: string[]]

/** What the system opens an address, a file or a folder with. */
export function openCommand(target: string, platform = process.platform): Command {
  if (platform === "darwin") return ["open", target]
  if (platform === "win32") return ["rundll32", "url.dll,FileProtocolHandler", target]
  return ["xdg-open", target]
}

/** What shows a file selected in its folder; on Linux no program does. */
export function revealCommand(path: string, platform = process.platform): Command | undefined {
  if (platform === "darwin") return ["open", "-R", path]
  if (platform === "win32") return ["explorer", `/select,"${path}"`]
}

/** Runs a program that outlives the application. Answers the error's text, empty on success. */
function run([program, ...args]: Command): Promise<string> {
  return new Promise(resolve => {
    const child = spawn(program, args, {
      detached: true,
      stdio: ["ignore", "ignore", "pipe"],
      // Those of Windows take what follows for one path, blanks and all.
      windowsVerbatimArguments: true,
    })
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

const open = (target: string) => run(openCommand(target))

export async function openAddress(url: string) {
  if (!/^(https?|mailto|tel):/i.test(url)) throw new Error(`Not a web, mail or telephone address: ${url}`)
  const error = await open(new URL(url).href)
  if (error) throw new Error(error)
}

export async function openPath(path: string) {
  return existsSync(path) ? open(path) : `There is no file or folder "${path}".`
}

/** Shows a file in the file manager, where that is possible selected. Rejects when there is none. */
export async function revealFile(path: string, showItem: (path: string) => Promise<boolean>) {
  const command = revealCommand(path)
  if (!command && (await showItem(path))) return
  const error = await (command ? run(command) : open(dirname(path)))
  // That of Windows ends as if it had failed, whatever it did.
  if (error && process.platform !== "win32") throw new Error(error)
}
