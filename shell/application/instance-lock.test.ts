/*
 * Takes locks on one folder several times within a single process and checks who gets them. A
 * function as the answer means that the lock is held, undefined that the start went to the holder.
 * Each test has a new folder, since a lock belongs to its folder.
 */
import {execFileSync} from "node:child_process"
import {once} from "node:events"
import {mkdtemp, rm} from "node:fs/promises"
import {connect} from "node:net"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {afterEach, beforeEach, expect, it} from "vitest"
import {lockInstance, type Start} from "./instance-lock"

let folder: string
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "lock-"))
})
afterEach(() => rm(folder, {recursive: true, force: true}))

const start = (name: string): Start => ({
  args: ["program", name],
  workingFolder: `/home/${name}`,
  display: {DISPLAY: ":1"},
})

// The long name alone has 6 × 17 = 102 bytes, more than longestPath with its 92, so Linux takes
// the way through /proc/self/fd.
it.each([
  ["a short path", "data"],
  ["a path longer than a socket's may be", `${"long folder name ".repeat(6)}/data`],
])("hands every later start to the first, with %s", async (_name, path) => {
  const heard: Start[] = []
  const release = await lockInstance(join(folder, path), start("first"), second => void heard.push(second))
  expect(release).toBeDefined()
  expect(await lockInstance(join(folder, path), start("ü"), () => {})).toBeUndefined()
  // No waiting is needed: the receipt is sent only after the handler has run.
  expect(heard).toEqual([start("ü")])
  release!()
  const next = await lockInstance(join(folder, path), start("third"), () => {})
  expect(next).toBeDefined()
  next!()
})

it("lets a start that comes while the first instance ends begin by itself", async () => {
  let come = () => {}
  const hasCome = new Promise<void>(resolve => (come = resolve))
  const release = await lockInstance(folder, start("ending"), () => {
    come()
    // The handler never finishes, so no receipt goes out. The release then cuts the connection,
    // handOver answers "ended", and the waiting start tries to listen again.
    return new Promise(() => {})
  })
  const next = lockInstance(folder, start("next"), () => {})
  await hasCome
  release!()
  const lock = await next
  expect(lock).toBeDefined()
  lock!()
})

it.runIf(process.platform !== "win32")("does not mind a start that breaks off", async () => {
  const heard: Start[] = []
  const release = await lockInstance(folder, start("first"), second => void heard.push(second))
  const broken = connect(join(folder, "instance.sock")).end('{"args": [')
  // Without resume nobody would read the socket, and its end would never be told.
  await once(broken.resume(), "end")
  await lockInstance(folder, start("second"), () => {})
  expect(heard).toEqual([start("second")])
  release!()
})

it.runIf(process.platform !== "win32")(
  "lets exactly one of many starts take over after a crash",
  async () => {
    // A process that is killed leaves its socket behind.
    const crash = `require("net").createServer().listen(process.argv[1], () => process.kill(process.pid, "SIGKILL"))`
    // The child kills itself, which execFileSync reports by throwing.
    try {
      execFileSync(process.execPath, ["-e", crash, join(folder, "instance.sock")])
    } catch {}
    const heard: Start[] = []
    const locks = await Promise.all(
      ["a", "b", "c", "d", "e"].map(name =>
        lockInstance(folder, start(name), second => void heard.push(second)),
      ),
    )
    // All may find the dead socket and put their own in its place; the last one keeps it, and the
    // other four hand their starts over.
    expect(locks.filter(Boolean)).toHaveLength(1)
    expect(heard).toHaveLength(4)
    for (const release of locks) release?.()
  },
)
