/*
 * Runs a MarkdownDocument against a page host and a file on disk, with editors that are no more
 * than a text. Each test starts with a new host and with "a.md" holding "one". Typing passes from
 * an editor through its report to the document and on to the other editors shown, while a change
 * from outside is written to disk and comes back through the host. Refused edits end up in a
 * shared list that the tests count.
 */
import {writeFile} from "node:fs/promises"
import {beforeEach, expect, it, vi} from "vitest"
import type {QzEditor} from "../../../editor/api"
import {applyDocumentChanges, type ChangeBatch} from "../../../packages/core"
import {type PageBridge, startPageHost} from "../../../testing/page-host"
import {DocumentClient, documentsApi} from "../../services"
import {MarkdownDocument} from "./markdown-document"

/** An editor without a screen: a text, and notices of what is typed. */
class PlainEditor {
  isComposing = false
  isReadOnly = false
  private report: (changes: ChangeBatch[]) => void = () => {}

  constructor(public text = "") {}

  setOnChangeSet(report: (changes: ChangeBatch[]) => void) {
    this.report = report
  }
  setReadOnly(isReadOnly: boolean) {
    this.isReadOnly = isReadOnly
  }
  synchronizeContent(text: string) {
    this.text = text
  }
  async whenDocumentSettled() {
    await vi.waitUntil(() => !this.isComposing)
  }
  getContent = async () => this.text

  /**
   * The editor holds the insertion before it reports it, and the offsets count in the text before
   * the insertion. So when the document refuses the report, the typed words stay in the editor
   * alone.
   */
  type(insert: string) {
    const at = this.text.length
    const changes = [[{from: at, to: at, insert}]]
    this.text = applyDocumentChanges(this.text, changes)
    this.report(changes)
  }
}

let host: ReturnType<typeof startPageHost>
let page: PageBridge
let document: MarkdownDocument
const failures: unknown[] = []

beforeEach(async () => {
  host = startPageHost()
  page = host.openPage()
  Object.assign(globalThis, {desktopBridge: page})
  const path = host.path("a.md")
  await writeFile(path, "one")
  const client = new DocumentClient(documentsApi)
  await client.open(path)
  // Emptied in place, since the array is shared by all tests and a failure from an earlier one
  // would be counted.
  failures.length = 0
  const onFailure = (error: unknown) => failures.push(error)
  document = new MarkdownDocument(path, client, {onText() {}, onState() {}, onFailure})
})

function show(editor = new PlainEditor()) {
  document.show(editor as unknown as QzEditor)
  return editor
}
const hide = (editor: PlainEditor) => document.hide(editor as unknown as QzEditor)

async function changeOutside(text: string) {
  await writeFile(document.path, text)
  await host.documentService.refresh(document.path)
  await vi.waitUntil(() => document.text === text)
}

it("is the same in all editors, and a hidden one catches up", async () => {
  const [visual, source] = [show(), show()]
  visual.type(" two")
  expect(source.text).toBe("one two")
  hide(visual)
  source.type(" three")
  await document.client.save()
  await changeOutside("outside")
  expect([visual.text, source.text]).toEqual(["one two", "outside"])
  // Showing it again replaces "one two" by "outside", because its noted version is behind. Only
  // then does the "!" fit at offset 7.
  show(visual).type("!")
  expect([visual.text, source.text, document.text]).toEqual(["outside!", "outside!", "outside!"])
  expect(failures).toEqual([])
})

it("waits with a change from elsewhere until an input method has finished", async () => {
  const editor = show()
  editor.isComposing = true
  await changeOutside("outside")
  // The document already has the new text here; the editor that composes has not been touched.
  expect(editor.text).toBe("one")
  editor.isComposing = false
  await vi.waitUntil(() => editor.text === "outside")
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
  // The editor has gone astray, so the offsets of this change are not used. Its whole text is
  // taken instead, which brings in the refused " two" along with " three".
  editor.type(" three")
  await vi.waitUntil(() => document.text === "one two three")
  expect(failures).toHaveLength(1)
})
