/*
 * Measures how long a window takes to hear of a large folder copy, from just before `cp` starts
 * until the page gets the last expected `addFile` event. The page keeps a running count and the
 * time of its latest event; each round copies the same files into a new subfolder and waits for
 * that count. The median round is reported in seconds.
 */
import {execFile} from "node:child_process"
import {mkdir, writeFile} from "node:fs/promises"
import {join} from "node:path"
import {promisify} from "node:util"
import {startApplication} from "../../testing/application"
import {report} from "../../testing/bench"

const FILES = 2000
const ROUNDS = 9

const copy = promisify(execFile)
/**
 * With 9 rounds the index is 9 >> 1 = 4, the fifth smallest time, so a few slow rounds don't move
 * the result.
 */
const median = (values: number[]) => values.toSorted((one, other) => one - other)[values.length >> 1]!

// A page that does nothing else with the events.
const application = await startApplication({environment: {FOLIVANT_APP_PAGE: "dev/hello/index.html"}})
try {
  const source = join(application.home, "source")
  const watched = join(application.home, "watched")
  await mkdir(source)
  await mkdir(watched)
  // Sizes differ: note 0 is empty, note 1999 has 9995 bytes.
  await Promise.all(
    Array.from({length: FILES}, (_, index) =>
      writeFile(join(source, `note ${index}.md`), "text\n".repeat(index)),
    ),
  )
  const page = await application.page("index.html")
  await page.evaluate(async folder => {
    const {desktopBridge} = globalThis as unknown as {desktopBridge: import("../../shell").DesktopBridge}
    const heard = {count: 0, lastAt: 0}
    Object.assign(globalThis, {heard})
    desktopBridge.on("files/watch/addFile", () => {
      heard.count++
      heard.lastAt = Date.now()
    })
    // Awaited so that the first copy starts only after the watch request is answered.
    await desktopBridge.invoke("files/watchDir", folder)
  }, watched)

  const times: number[] = []
  for (let round = 1; round <= ROUNDS; round++) {
    const startedAt = Date.now()
    await copy("cp", ["-r", source, join(watched, `copy ${round}`)])
    // The count is never reset, so round 3 waits for 6000 events. The page's own time is returned,
    // which keeps polling delay out of the measurement.
    const lastAt = await page.waitForFunction(expected => {
      const {heard} = globalThis as unknown as {heard: {count: number; lastAt: number}}
      return heard.count >= expected && heard.lastAt
    }, round * FILES)
    times.push(Number(await lastAt.jsonValue()) - startedAt)
  }
  report(
    `${FILES} files copied into a watched folder, heard by the window`,
    median(times) / 1000,
    1,
    "of a second",
  )
} finally {
  await application.stop()
}
