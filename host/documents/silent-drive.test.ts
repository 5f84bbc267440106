/*
 * Checks that a save stuck on one drive holds up no work on another. Once the flag is set, the
 * mocked file calls never settle for a path with "far" in it, so one document's save hangs while
 * others are opened, saved and looked up.
 */
import {mkdtemp, readFile, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {expect, it, vi} from "vitest"
import {DocumentService} from "./service"
import {WriteCoordinator} from "./write-coordinator"

/** A drive of another machine, which has gone to sleep. */
let isSilent = false
// Vitest lifts this call above the imports, so the service gets these functions. The flag is read
// at each call, which lets the test open the file first and silence it later.
vi.mock(import("node:fs/promises"), async original => {
  const real = await original()
  const answer = <Question extends (...args: never[]) => Promise<unknown>>(question: Question) =>
    ((...args: Parameters<Question>) =>
      isSilent && String(args[0]).includes("far") ? new Promise(() => {}) : question(...args)) as Question
  return {...real, realpath: answer(real.realpath), stat: answer(real.stat), open: answer(real.open)}
})

const window = 1

it("work on other drives goes on while one doesn't answer, and its text can be saved there", async () => {
  const folder = await mkdtemp(join(tmpdir(), "folivant-drives-"))
  const at = (name: string) => join(folder, name)
  for (const name of ["far.md", "near.md", "other.md"]) await writeFile(at(name), "text")
  const service = new DocumentService(new WriteCoordinator())
  const type = async (name: string) => {
    const {documentId, pathEpoch, leaseEpoch} = await service.open(at(name), window)
    const batches = [[{from: 0, to: 0, insert: "new "}]]
    service.patch({documentId, pathEpoch, leaseEpoch, baseRevision: 0, operationId: name, batches}, window)
    return documentId
  }
  const far = await type("far.md")
  isSilent = true
  // Not awaited, since it may never settle.
  void service.save(far, window)

  const near = await type("near.md")
  expect(await service.save(near, window)).toMatchObject({status: "saved"})
  expect(await readFile(at("near.md"), "utf8")).toBe("new text")
  expect(await service.managed(at("other.md"))).toBe(false)

  // The document is now frozen with a save pending, and its text must still reach another path.
  service.freeze(window, true)
  await service.saveAs(far, window, at("rescued.md"))
  expect(await readFile(at("rescued.md"), "utf8")).toBe("new text")
})
