// Lets the host believe that it runs on a Mac: node --import testing/mac.mjs dist/host/main.js
import childProcess from "node:child_process"
import {existsSync, mkdirSync, symlinkSync} from "node:fs"
import {syncBuiltinESMExports} from "node:module"
import {homedir} from "node:os"
import {join} from "node:path"
import watcher from "@parcel/watcher"
// Native parts come first: they are those of the system that it really runs on.
import "@napi-rs/keyring"
import "@napi-rs/xattr"
import "@vscode/ripgrep"

const {subscribe} = watcher
watcher.subscribe = (folder, listener, options) =>
  subscribe(folder, listener, {...options, backend: "inotify"})

/** On a Mac every browser outlives its last window. Here only one does that has begun without any. */
function startBrowser(program, args, options) {
  const isWindow = argument => argument.startsWith("--app=")
  const others = args.filter(argument => !isWindow(argument))
  const browser = spawn(program, [...others, "--no-startup-window"], options)
  if (others.length === args.length) return browser
  const profile = args.find(argument => argument.startsWith("--user-data-dir=")).replace(/^.*?=/, "")
  const openWindow = () => {
    const windowArguments = args.filter(argument => !argument.startsWith("--remote-debugging"))
    if (!existsSync(join(profile, "SingletonSocket"))) return
    clearInterval(timer)
    spawn(program, windowArguments, {stdio: "ignore"})
  }
  const timer = setInterval(openWindow, 100)
  return browser
}

const {spawn} = childProcess
childProcess.spawn = (program, args, options) =>
  Array.isArray(args) && args.includes("--remote-debugging-pipe")
    ? startBrowser(program, args, options)
    : spawn(program, args, options)
syncBuiltinESMExports()

// Tests look for the settings where Linux keeps them.
const library = join(homedir(), "Library")
mkdirSync(library, {recursive: true})
try {
  symlinkSync(process.env.XDG_CONFIG_HOME, join(library, "Application Support"))
} catch {} // by an earlier start

Object.defineProperty(process, "platform", {value: "darwin"})
