/*
 * Two instances on the same JSON file stand for two windows, and the test follows what each write
 * leaves on disk.
 */
import {readFile, writeFile} from "node:fs/promises"
import {expect, it} from "vitest"
import {isRecord} from "../../../../packages/core"
import {startPageHost} from "../../../../testing/page-host"
import {WorkspaceStateFile} from "./workspace-state-file"

it("keeps what other windows have written", async () => {
  const host = startPageHost()
  Object.assign(globalThis, {desktopBridge: host.openPage()})
  const open = () =>
    new WorkspaceStateFile(host.path(".folivant"), "state.json", "Not saved", isRecord).load()
  const stored = async () => JSON.parse(await readFile(host.path(".folivant/state.json"), "utf8")).files
  // Both load before anything is written, so neither knows of the other's entry at first.
  const [one, two] = [await open(), await open()]
  const change = (window: typeof one, id: string, entry?: {is: string}) => {
    if (entry) window.files[id] = entry
    else delete window.files[id]
    // Marks the entry as changed, without which save would write nothing.
    window.saveSoon(id)
    return window.save()
  }
  await change(one, "a", {is: "folded"})
  await change(two, "b", {is: "folded"})
  expect(await stored()).toEqual({a: {is: "folded"}, b: {is: "folded"}})
  await change(one, "a")
  expect(await stored()).toEqual({b: {is: "folded"}})

  // A damaged file gets all that the window knows.
  await writeFile(host.path(".folivant/state.json"), "{")
  // The window knows "b" although the other one wrote it: its previous write took over the stored
  // entries.
  await change(one, "c", {is: "new"})
  expect(await stored()).toEqual({b: {is: "folded"}, c: {is: "new"}})
})
