import {createHash, randomBytes} from "node:crypto"
import {closeSync, mkdirSync, openSync, renameSync, rmSync, statSync} from "node:fs"
import {connect, createServer, type Server, type Socket} from "node:net"
import {join} from "node:path"
import {setTimeout as sleep} from "node:timers/promises"
import type {DisplayVariables} from "./display-variables"

export interface Start {
  args: readonly string[]
  workingFolder: string
  /** Where its user sits. */
  display: DisplayVariables
}

/** The longest socket path that every system takes. */
const longestPath = 92
/** How long a running instance may take to answer, in milliseconds. */
const patience = 10_000
/** After this time, in milliseconds, no other start can still think that nobody has taken over. */
const settling = 300
const received = "received"

/** Where the instance that uses a folder listens. */
function socketPath(folder: string): {path: string; release(): void} {
  if (process.platform === "win32") {
    const id = createHash("sha256").update(folder.toLowerCase()).digest("hex").slice(0, 32)
    return {path: `\\\\.\\pipe\\instance-${id}`, release() {}}
  }
  const path = join(folder, "instance.sock")
  if (Buffer.byteLength(path) <= longestPath || process.platform !== "linux") return {path, release() {}}
  const descriptor = openSync(folder, "r")
  return {path: `/proc/self/fd/${descriptor}/instance.sock`, release: () => closeSync(descriptor)}
}

const until = (socket: Socket | Server, event: string) =>
  new Promise<void>((resolve, reject) => socket.once(event, resolve).once("error", reject))

/** Takes a start; it counts as handed over when this is done. */
type StartHandler = (start: Start) => void | Promise<void>

/** Answers what became of the start: an instance may end before it takes it. */
async function handOver(path: string, start: Start): Promise<"taken" | "ended" | "nobody there"> {
  const socket = connect(path)
  let receipt = ""
  socket.setEncoding("utf8").on("data", text => (receipt += text))
  socket.setTimeout(patience, () => socket.destroy(new Error("The running instance does not answer.")))
  try {
    await until(socket, "connect")
  } catch {
    return "nobody there"
  }
  // Its end would close a pipe of Windows both ways, and no answer would come: a line break ends the start.
  socket.write(`${JSON.stringify(start)}\n`)
  try {
    await until(socket, "end")
  } catch (error) {
    if (!["ECONNRESET", "EPIPE"].includes((error as NodeJS.ErrnoException).code ?? "")) throw error
  }
  return receipt === received ? "taken" : "ended"
}

/** Nothing when something else than a start has come. */
function readStart(line: string): Start | undefined {
  try {
    return JSON.parse(line)
  } catch {
    return undefined
  }
}

/** Hears the starts that later instances hand over. What it answers ends that, and sends on whoever still waits. */
async function listen(path: string, onStart: StartHandler): Promise<() => void> {
  const sockets = new Set<Socket>()
  const server = createServer(socket => {
    let text = ""
    sockets.add(socket)
    socket.setEncoding("utf8")
    socket.on("data", async data => {
      text += data
      if (!text.endsWith("\n")) return
      const start = readStart(text)
      if (start) await onStart(start)
      socket.end(received)
    })
    socket.on("error", () => {})
    socket.on("close", () => sockets.delete(socket))
  })
  server.listen(path)
  await until(server, "listening")
  server.unref()
  return () => {
    server.close()
    for (const socket of sockets) socket.destroy()
  }
}

/**
 * Puts our socket in the place of one that a crash has left. Several starts may do so at once: the last one
 * wins, which each finds out a little later.
 */
async function takeOver(path: string, onStart: StartHandler): Promise<(() => void) | undefined> {
  const waiting: Start[] = []
  let hear: StartHandler = start => void waiting.push(start)
  const own = `${path}.${randomBytes(3).toString("hex")}`
  const close = await listen(own, start => hear(start))
  const {ino} = statSync(own)
  renameSync(own, path)
  await sleep(settling)
  if (statSync(path, {throwIfNoEntry: false})?.ino !== ino) {
    close()
    for (const start of waiting) await handOver(path, start)
    return undefined
  }
  hear = onStart
  for (const start of waiting) void onStart(start)
  return () => {
    close()
    rmSync(path, {force: true}) // the server knows it by its first name only
  }
}

/**
 * Makes this process the only one that uses a folder. Where another instance runs, it receives the start.
 * @returns the function that gives the lock back, or undefined when another instance has it
 */
export async function lockInstance(
  folder: string,
  start: Start,
  onSecondStart: StartHandler,
): Promise<(() => void) | undefined> {
  mkdirSync(folder, {recursive: true})
  const {path, release} = socketPath(folder)
  for (;;) {
    let unlock: (() => void) | undefined
    try {
      unlock = await listen(path, onSecondStart)
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EADDRINUSE") throw error
      const outcome = await handOver(path, start)
      if (outcome === "taken") break
      // On Windows the system itself removes what a crash leaves.
      if (outcome === "nobody there" && process.platform !== "win32")
        unlock = await takeOver(path, onSecondStart)
    }
    if (!unlock) continue
    return () => {
      unlock()
      release()
    }
  }
  release()
  return undefined
}
