// node temporary-folder-keeper.mjs FOLDER PROCESSES: waits until its input closes, then ends the processes that files in
// PROCESSES, a folder within the other one, are named after, and deletes all.
import {readdirSync, rmSync} from "node:fs"
import {join} from "node:path"
import {setTimeout as sleep} from "node:timers/promises"

const [folder, processes] = process.argv.slice(2)
// Ctrl+C in a terminal reaches all that was started there; this one is needed for longer.
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => {})

function endProcesses() {
  for (const id of readdirSync(processes))
    try {
      process.kill(Number(id), "SIGKILL")
    } catch {} // it has ended by itself
}

/** Answers whether nothing is left. Whoever is about to end may still write, or start something. */
function clear() {
  endProcesses()
  try {
    for (const name of readdirSync(folder))
      if (join(folder, name) !== processes) rmSync(join(folder, name), {recursive: true, force: true})
    return readdirSync(folder).length === 1
  } catch {
    return false
  }
}

async function clearUp() {
  for (const end = Date.now() + 60_000; Date.now() < end && !clear(); ) await sleep(200)
  // A moment later still nobody has begun anything.
  await sleep(500)
  endProcesses()
  rmSync(folder, {recursive: true, force: true, maxRetries: 10, retryDelay: 100})
}

process.stdin.resume().on("end", clearUp)
