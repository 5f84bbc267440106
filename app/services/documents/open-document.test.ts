/*
 * Runs an open document against a page host and real files, with editors that are little more than
 * a string. What is typed in one goes through takeChanges into the document, which passes it to
 * the others by synchronizeContent; outside text comes by way of the file and the host. Saves and
 * retries run on real timers, hence the waits of up to ten seconds.
 */
import {readFile, writeFile} from "node:fs/promises"
import {beforeEach, expect, it, vi} from "vitest"
import {applyDocumentChanges} from "../../../packages/core"
import {type PageBridge, startPageHost} from "../../../testing/page-host"
import {type DocumentSurface, OpenDocument} from "./open-document"

/** An editor without a screen: a text, and notices of what is typed. */
class PlainEditor implements DocumentSurface {
  isComposing = false
  isReadOnly = false
  /** What was typed into an input within the text. */
  input = ""

  constructor(public text = "") {}

  setReadOnly(isReadOnly: boolean) {
    this.isReadOnly = isReadOnly
  }
  /** What can be undone, as the texts before. */
  readonly steps: string[] = []

  /**
   * Only "step" records the text before. "last step" leaves the list alone, so the change is
   * undone together with the step on top. Equal texts answer false, which keeps the document from
   * adding later typing to a step that was never made.
   */
  synchronizeContent(text: string, undo?: "step" | "last step") {
    if (text === this.text) return false
    if (undo === "step") this.steps.push(this.text)
    this.text = text
    return true
  }
  async whenDocumentSettled() {
    await vi.waitUntil(() => !this.isComposing)
  }
  getContent = async () => this.text

  flushCellInputs() {
    const {input} = this
    this.input = ""
    if (input) this.type(input)
  }

  type(insert: string) {
    const at = this.text.length
    const changes = [[{from: at, to: at, insert}]]
    // Changed before the report, so an edit that the document refuses still stands here.
    this.text = applyDocumentChanges(this.text, changes)
    document.takeChanges(this, changes)
  }
}

let host: ReturnType<typeof startPageHost>
let page: PageBridge
let document: OpenDocument
const failures: unknown[] = []

beforeEach(async () => {
  host = startPageHost()
  page = host.openPage()
  Object.assign(globalThis, {desktopBridge: page})
  const path = host.path("a.md")
  await writeFile(path, "one")
  failures.length = 0
  document = await OpenDocument.open(path, {onFailure: error => failures.push(error)})
})

function show(editor = new PlainEditor()) {
  document.show(editor)
  return editor
}

/**
 * The text must differ from the present one, or the wait ends at once. Edits are saved beforehand,
 * since unsaved ones would lead to a conflict instead.
 */
async function changeOutside(text: string) {
  await writeFile(document.path, text)
  await host.documentService.refresh(document.path)
  await vi.waitUntil(() => document.text === text)
}

it("is the same in all editors, and a hidden one catches up", async () => {
  const [visual, source] = [show(), show()]
  visual.type(" two")
  expect(source.text).toBe("one two")
  document.hide(visual)
  source.type(" three")
  await document.client.save()
  await changeOutside("outside")
  expect([visual.text, source.text]).toEqual(["one two", "outside"])
  show(visual).type("!")
  expect([visual.text, source.text, document.text]).toEqual(["outside!", "outside!", "outside!"])
  expect(failures).toEqual([])
})

it("lets the page undo at once what was typed beside it, and nothing that others wrote", async () => {
  const [page, source] = [new PlainEditor(), show()]
  document.show(page, {isPreview: true, undoesAll: true})
  const preview = (text: string) => vi.waitUntil(() => page.text === text)
  source.type(" two")
  await preview("one two")
  // The page took " two" as a step over "one". This and " four" join that step, as nobody can
  // write in a preview in between.
  source.type(" three")
  await preview("one two three")
  document.hide(page)
  source.type(" four")
  document.show(page, {undoesAll: true})
  expect([page.text, page.steps, source.steps]).toEqual(["one two three four", ["one"], []])

  document.hide(page)
  // While the page is hidden, " five" comes before the outside text and " six" after it. When
  // shown, the page first gets the text up to " five" as a new step, then "outside" without one,
  // then " six" as part of that step.
  source.type(" five")
  await document.client.save()
  await changeOutside("outside")
  source.type(" six")
  document.show(page, {undoesAll: true})
  expect([page.text, page.steps]).toEqual(["outside six", ["one", "one two three four"]])

  await document.client.save()
  for (const text of ["formatted", "formatted and dated"]) {
    await changeOutside(text)
    expect([page.text, page.steps]).toEqual([text, ["one", "one two three four"]])
  }
})

it("waits with a change from elsewhere until an input method has finished", async () => {
  const editor = show()
  editor.isComposing = true
  await changeOutside("outside")
  expect(editor.text).toBe("one")
  editor.isComposing = false
  await vi.waitUntil(() => editor.text === "outside")
})

it("asks about what stands in an input within the text when another one comes", async () => {
  const editor = show()
  // Not reported yet, so the document knows of no edit. The flush before the new text is shown
  // turns it into one, which ends in a conflict instead of being lost.
  editor.input = " two"
  await writeFile(document.path, "outside")
  await vi.waitUntil(() => document.facts.condition === "conflict", 10_000)
  expect([editor.text, await document.versions()]).toEqual(["one two", {disk: "outside", current: "one two"}])
})

it("keeps what was refused in the editor, and takes it as soon as it can be edited again", async () => {
  const editor = show()
  const freeze = async (isFrozen: boolean) => {
    host.documentService.freeze(page.window.id, isFrozen)
    await vi.waitUntil(() => document.client.state.frozen === isFrozen)
  }
  await freeze(true)
  editor.type(" two")
  expect(failures).toHaveLength(1)
  expect([editor.text, document.text]).toEqual(["one two", "one"])
  await freeze(false)
  // Offset 7 lies beyond the document's "one", so the editor's whole text is fetched instead of
  // this change, and that brings " two" along.
  editor.type(" three")
  await vi.waitUntil(() => document.text === "one two three")
  expect(failures).toHaveLength(1)
})

it("says that it could not be saved, and tries until it is", async () => {
  const save = vi.spyOn(host.documentService, "save")
  save.mockImplementation(async id => ({
    status: "failed",
    message: "ENOSPC: no space left on device, write",
    snapshot: host.documentService.list().find(({documentId}) => documentId === id)!,
  }))
  const editor = show()
  // Nobody calls save here: the autosave does, and its failure shows in the facts, not in the list
  // of failures.
  editor.type(" two")
  await vi.waitUntil(() => document.facts.condition === "failed", 10_000)
  expect(document.facts.failure).toBe("The disk is full. Make room and try again.")
  editor.type(" three")
  save.mockRestore()
  await vi.waitUntil(() => document.facts.condition === "clean", 10_000)
  expect(await readFile(document.path, "utf8")).toBe("one two three")
  expect(failures).toEqual([])
})

it("keeps the text here or takes the file's, as the user decides after a conflict", async () => {
  const editor = show()
  // Overwriting leaves "one typed" in both the editor and the file, so the second round reaches
  // "one typed typed" before that is given up for "outside". Only giving up changes the editor's
  // text from without, and so adds the one undo step.
  for (const decide of [
    (disk: string) => document.overwrite(disk),
    (disk: string) => document.discard({skipConfirm: true, expectedDisk: disk}),
  ]) {
    editor.type(" typed")
    await writeFile(document.path, "outside")
    await vi.waitUntil(() => document.facts.condition === "conflict", 10_000)
    const {disk, current} = await document.versions()
    expect([disk, current]).toEqual(["outside", editor.text])
    await decide(disk)
    expect(document.facts.condition).toBe("clean")
    expect(await readFile(document.path, "utf8")).toBe(editor.text)
  }
  expect(editor.text).toBe("outside")
  expect(editor.steps, "what was given up can be brought back").toEqual(["one typed typed"])
})
