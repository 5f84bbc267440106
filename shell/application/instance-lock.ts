import {createHash, randomBytes} from "node:crypto"
import {closeSync, mkdirSync, openSync, renameSync, rmSync, statSync} from "node:fs"
import {connect, createServer, type Server, type Socket} from "node:net"
import {join} from "node:path"
import {setTimeout as sleep} from "node:timers/promises"

export interface Start {
  args: readonly string[]
  workingFolder: string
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

/** Answers false when no instance took the start. */
async function handOver(path: string, start: Start): Promise<boolean> {
  const socket = connect(path)
  let receipt = ""
  socket.setEncoding("utf8").on("data", text => (receipt += text))
  socket.setTimeout(patience, () => socket.destroy(new Error("The running instance does not answer.")))
  try {
    await until(socket, "connect")
  } catch {
    return false
  }
  socket.end(JSON.stringify(start))
  await until(socket, "end")
  return receipt === received
}

/** Hears the starts that later instances hand over. */
async function listen(path: string, onStart: (start: Start) => void): Promise<Server> {
  const server = createServer({allowHalfOpen: true}, socket => {
    let text = ""
    socket.setEncoding("utf8")
    socket.on("data", data => (text += data))
    socket.on("error", () => {})
    socket.on("end", () => {
      socket.end(received)
      onStart(JSON.parse(text))
    })
  })
  server.listen(path)
  await until(server, "listening")
  server.unref()
  return server
}

/**
 * Puts our socket in the place of one that a crash has left. Several starts may do so at once: the last one
 * wins, which each finds out a little later.
 */
async function takeOver(path: string, onStart: (start: Start) => void): Promise<(() => void) | undefined> {
  const waiting: Start[] = []
  let hear = (start: Start): void => void waiting.push(start)
  const own = `${path}.${randomBytes(3).toString("hex")}`
  const server = await listen(own, start => hear(start))
  const {ino} = statSync(own)
  renameSync(own, path)
  await sleep(settling)
  if (statSync(path, {throwIfNoEntry: false})?.ino !== ino) {
    server.close()
    for (const start of waiting) await handOver(path, start)
    return undefined
  }
  hear = onStart
  for (const start of waiting) onStart(start)
  return () => {
    server.close()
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
  onSecondStart: (start: Start) => void,
): Promise<(() => void) | undefined> {
  mkdirSync(folder, {recursive: true})
  const {path, release} = socketPath(folder)
  for (;;) {
    let unlock: (() => void) | undefined
    try {
      const server = await listen(path, onSecondStart)
      unlock = () => server.close()
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EADDRINUSE") throw error
      if (await handOver(path, start)) break
      // On Windows the system itself removes what a crash leaves.
      if (process.platform !== "win32") unlock = await takeOver(path, onSecondStart)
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
