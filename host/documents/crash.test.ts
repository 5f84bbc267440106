/*
 * Kills a saving host process again and again at random moments, then checks that each file it
 * reported holds one whole save, at least as new as the last reported. The numbers keep growing
 * over the rounds, so an older text can be told from a newer one.
 */
import {spawn} from "node:child_process"
import {once} from "node:events"
import {mkdir, mkdtemp, readdir, readFile, rm} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join, resolve} from "node:path"
import {build} from "vite"
import {expect, it} from "vitest"
import {nodeBuild} from "../../scripts/build.mjs"
import {TransactionJournal} from "."

const kills = 20

it("leaves whole files and nothing else when the host is killed while it saves", async () => {
  const folder = await mkdtemp(join(tmpdir(), "folivant-crash-"))
  const notes = join(folder, "notes")
  await mkdir(notes)
  await build(nodeBuild({saving: resolve("testing/save-until-killed.ts")}, join(folder, "program")))

  /** The newest number that a file must hold at least. */
  const saved = new Map<string, number>()
  let saves = 0
  for (let round = 0; round < kills; round++) {
    // One above the highest number reported so far; the 0 makes the first round start at 1.
    const first = String(1 + Math.max(0, ...saved.values()))
    const host = spawn(process.execPath, [join(folder, "program/saving.js"), folder, first])
    const closed = once(host, "close")
    let output = ""
    let errors = ""
    host.stdout.on("data", data => (output += data))
    host.stderr.on("data", data => (errors += data))
    // A host that ends before it prints anything must not leave the test waiting.
    await Promise.race([once(host.stdout, "data"), closed])
    await new Promise(end => setTimeout(end, Math.random() * 400))
    host.kill("SIGKILL")
    await closed
    expect(errors).toBe("")

    // What follows the last line break is empty or a line that the kill cut off.
    for (const line of output.split("\n").slice(0, -1)) {
      const [, name, number] = /^(.*) (\d+)$/.exec(line)!
      saved.set(name!, Number(number))
      saves++
    }
    for (const [name, number] of saved) {
      // Differing numbers at the two ends would mean a mix of two saves. The file may be newer
      // than the report, since the kill can fall between the two.
      const [, start, end] = /^(\d+) (?:text )+(\d+)$/.exec(await readFile(join(notes, name), "utf8"))!
      expect(start).toBe(end)
      expect(Number(start)).toBeGreaterThanOrEqual(number)
    }
  }
  console.log(`${saves} saves`)

  await new TransactionJournal(join(folder, "journal.json")).initialize()
  for (const name of await readdir(notes)) {
    expect(name).not.toMatch(/\.tmp$/)
    expect(await readFile(join(notes, name), "utf8")).toMatch(/^(\d+) (text )+\1$/)
  }
  await rm(folder, {recursive: true})
}, 120_000)
