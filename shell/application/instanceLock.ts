import {createHash} from "node:crypto"
import {closeSync, mkdirSync, openSync, rmSync} from "node:fs"
import {connect, createServer, type Server, type Socket} from "node:net"
import {join} from "node:path"
import {setTimeout as sleep} from "node:timers/promises"

export interface Start {
  args: readonly string[]
  workingFolder: string
}

/** The longest socket path that every system takes. */
const longestPath = 100
/** How long a running instance may take to answer, in milliseconds. */
const patience = 10_000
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
    const server = createServer({allowHalfOpen: true}, socket => {
      let text = ""
      socket.setEncoding("utf8")
      socket.on("data", data => (text += data))
      socket.on("error", () => {})
      socket.on("end", () => {
        socket.end(received)
        onSecondStart(JSON.parse(text))
      })
    })
    try {
      server.listen(path)
      await until(server, "listening")
      server.unref()
      return () => {
        server.close()
        release()
      }
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EADDRINUSE") throw error
    }
    if (await handOver(path, start)) break
    // Its instance crashed. Two starts at once must not both take its place: each looks again first.
    await sleep(20 + Math.random() * 80)
    if (await handOver(path, start)) break
    rmSync(path, {force: true})
  }
  release()
  return undefined
}
