import {spawn} from "node:child_process"
import {once} from "node:events"
import type {Readable} from "node:stream"
import {endWithRun} from "../scripts/temporary-folder.mjs"

/** Starts an X server without a screen and names it in DISPLAY. Answers the function that ends it. */
export async function startDisplay(): Promise<() => void> {
  const server = spawn("Xvfb", ["-displayfd", "3"], {stdio: ["ignore", "ignore", "ignore", "pipe"]})
  endWithRun(server)
  const [number] = await once(server.stdio[3] as Readable, "data")
  process.env.DISPLAY = `:${String(number).trim()}`
  return () => server.kill()
}
