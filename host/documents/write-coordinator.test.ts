/*
 * Checks the order in which the coordinator runs file operations and how it treats deleted paths.
 * Operations that end on demand write to a shared list of steps, which shows what ran side by side
 * and what waited. Most paths are mere keys; one test uses a real folder, because restoring is
 * noticed by looking at the disk.
 */
import {mkdir, mkdtemp, rm} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {beforeEach, expect, it} from "vitest"
import {WriteCoordinator} from "./write-coordinator"

let coordinator: WriteCoordinator
let steps: string[]
beforeEach(() => {
  coordinator = new WriteCoordinator()
  steps = []
})

/** An operation that ends when it is told to. */
function step(name: string) {
  // The promise calls its executor at once, so the real function has replaced this one before it
  // is returned.
  let finish = () => {}
  const done = new Promise<void>(resolve => (finish = resolve))
  const run = async () => {
    steps.push(`${name} begins`)
    await done
    steps.push(`${name} ends`)
  }
  return {run, finish}
}

it("runs operations on overlapping paths one after the other, and others side by side", async () => {
  const [save, move, other] = [step("save"), step("move"), step("other")]
  // The move overlaps the save through "/notes". "/notes2" only begins with the same letters and
  // lies in neither folder, so the third operation needn't wait.
  const all = [
    coordinator.write("/notes/a.md", save.run),
    coordinator.exclusive(["/notes", "/archive"], move.run),
    coordinator.write("/notes2/a.md", other.run),
  ]
  other.finish()
  await all[2]
  expect(steps).toEqual(["save begins", "other begins", "other ends"])
  // The move may end before it has even begun; it must still wait for the save.
  move.finish()
  save.finish()
  await Promise.all(all)
  expect(steps.slice(3)).toEqual(["save ends", "move begins", "move ends"])
})

it("goes on after a failure", async () => {
  const failure = coordinator.write("/a", () => Promise.reject(new Error("disk full")))
  const next = coordinator.write("/a", async () => "written")
  await expect(failure).rejects.toThrow("disk full")
  expect(await next).toBe("written")
})

it("refuses what waits behind a deletion, unless the deletion fails", async () => {
  const removal = coordinator.remove("/notes", async () => {})
  // The deletion marks its path before it waits for anything, so this write is refused although it
  // was queued in time.
  const write = coordinator.write("/notes/a.md", async () => {})
  await expect(write).rejects.toMatchObject({code: "EDELETED"})
  await removal
  // Something new in the folder means that the folder exists again, so the mark on "/notes" goes
  // and its other files can be written too.
  coordinator.recreated("/notes/b.md")
  await coordinator.write("/notes/a.md", async () => {})

  // A failed deletion takes its mark back.
  await coordinator.remove("/notes", () => Promise.reject(new Error("busy"))).catch(() => {})
  await coordinator.assertAvailable("/notes/a.md")
})

it("accepts a deleted folder that another program has restored", async () => {
  const folder = await mkdtemp(join(tmpdir(), "folivant-coordinator-"))
  const deletion = step("deletion")
  const removal = coordinator.remove(folder, deletion.run)
  // It still exists, but only because the deletion has not run yet.
  await expect(coordinator.assertAvailable(join(folder, "a.md"))).rejects.toMatchObject({code: "EDELETED"})
  await rm(folder, {recursive: true})
  deletion.finish()
  await removal
  // The deletion has run and the folder is gone, so the mark stays until the folder is found on
  // disk again.
  await expect(coordinator.assertAvailable(folder)).rejects.toMatchObject({code: "EDELETED"})
  await mkdir(folder)
  await coordinator.assertAvailable(join(folder, "a.md"))
  await rm(folder, {recursive: true})
})
