/*
 * Runs the tools in a real window and compares their answers with the page and with the files on
 * disk. A helper starts the workbench with given files and returns a function that calls a tool by
 * its short name. Each test is one long chain in which IDs and revisions from early steps are used
 * by later ones, so steps can't be moved freely.
 */
import {symlink, writeFile} from "node:fs/promises"
import {join} from "node:path"
import {expect, it} from "vitest"
import {requestBackend} from "../../../packages/core/channels/plugin-backends"
import type {DesktopBridge} from "../../../shell"
import {shareWorkbench} from "../../../testing/shared-workbench"
import type {Workbench} from "../../../testing/workbench"

// Asks as an assistant does: through the background process of a plugin, the host and the window.

let workbench: Workbench

/**
 * Exists only inside the page, where the callback given to page.evaluate runs.
 */
declare const desktopBridge: DesktopBridge

// biome-ignore lint/suspicious/noExplicitAny: each tool answers something else
type Answer = Record<string, any>
/**
 * The plugin must be both installed and enabled, because the calls go through its background
 * process.
 */
const begin = shareWorkbench({
  settings: {"plugins.installed": ["assistant"], "plugins.enabled": ["assistant"]},
})

function toolsOf({page, notes}: Workbench, permission = "workspace-write") {
  // The callback is sent to the page and can't see variables from here, so the channel name and
  // the request are handed over as arguments.
  return (name: string, args: object = {}) =>
    page.evaluate(([channel, request]) => desktopBridge.invoke(channel, request), [
      requestBackend.name,
      {
        id: "assistant",
        method: "callTool",
        payload: {permission, workspaceRoot: notes, version: 1, name: `folivant_${name}`, arguments: args},
      },
    ] as const) as Promise<Answer>
}

/**
 * The window may not answer yet right after the start. Errors count as no answer, so the polling
 * goes on for up to 30 seconds until the workspace tool replies.
 */
async function start(files: Record<string, string>) {
  workbench = await begin(files)
  await expect
    .poll(() => toolsOf(workbench)("workspace").catch(() => undefined), {timeout: 30_000})
    .toBeTruthy()
  return toolsOf(workbench)
}

it("reads and proposes on a page, with unsaved text and line ends of both kinds", async () => {
  const call = await start({
    "a.md": "# One\r\n\r\nfirst\r\n\r\n## Two\r\n\r\nsecond [x](y.md)\r\n",
    "b.md": "needle\n",
  })
  await workbench.open("a.md")
  await workbench.goToEnd()
  // Typed without a save, to show that the tools work on the editor's text.
  await workbench.page.keyboard.type(" typed")
  const {activeEditor, openedFiles} = await call("workspace")
  // Read after the typing, so this revision includes it and stays valid up to the accepted change.
  const {documentId, revision: baseRevision} = activeEditor
  expect(openedFiles).toMatchObject([{name: "a.md"}])
  const here = {documentId}

  const {documents} = await call("list_documents")
  expect(await call("list_files")).toMatchObject({total: 2})
  const [a, b] = ["a.md", "b.md"].map(name => documents.find((document: Answer) => document.name === name).id)
  // The open document is read from its editor, the other one by its file ID without opening it.
  expect(await call("read_document", {fileId: a})).toMatchObject({source: "active-editor"})
  expect(await call("read_document", {fileId: b})).toMatchObject({text: "needle\n"})
  expect((await call("search_workspace", {query: "typed"})).matches).toHaveLength(1)

  expect(await call("get_capabilities", here)).toMatchObject({markdownBlocks: true, reviewTextEdits: true})
  // Seven lines of text and blank lines, plus the empty line after the last line end, make 8.
  expect(await call("document_info", here)).toMatchObject({totalLines: 8})
  expect(await call("document_outline", here)).toMatchObject({
    headings: [{title: "One", children: [{title: "Two"}]}],
  })
  const {blocks} = await call("list_blocks", here)
  // The IDs stand in document order: 0 is "One", 1 is "first", 2 is "Two" and 3 is the last
  // paragraph.
  const ids = blocks.map(({id}: Answer) => id)
  expect(await call("read_range", {...here, startBlockId: ids[1]})).toMatchObject({markdown: "first"})
  expect(await call("read_section", {...here, headingBlockId: ids[2]})).toMatchObject({endBlockId: ids[3]})
  expect(await call("search_document", {...here, query: "typed"})).toMatchObject({
    matches: [{blockId: ids[3]}],
  })
  expect(await call("document_references", here)).toMatchObject({
    references: [{kind: "link", target: "y.md"}],
  })
  expect(await call("selection", here)).toMatchObject({empty: true})
  expect(await call("validate_markdown", {...here, markdown: "# x"})).toMatchObject({valid: true})
  expect(await call("reveal_block", {...here, blockId: ids[0]})).toEqual({revealed: true})
  const line = {start: {line: 3, column: 1}, end: {line: 3, column: 6}}
  const {rangeId} = await call("read_text_range", {...here, baseRevision, ...line})

  // Mixes a range edit with a block edit, which sends both to the Markdown page.
  const changes = {
    ...here,
    baseRevision,
    edits: [
      {type: "replaceRange", rangeId, text: "FIRST"},
      {type: "deleteBlock", blockId: ids[3]},
    ],
  }
  // Deleting the last block removes its text but keeps the line ends around it, and those stay
  // \r\n.
  expect(await call("preview_changes", changes)).toMatchObject({
    after: "# One\r\n\r\nFIRST\r\n\r\n## Two\r\n\r\n\r\n",
  })
  await expect(toolsOf(workbench, "read-only")("review_changes", changes)).rejects.toThrow(
    "PERMISSION_DENIED",
  )
  // The preview and the refused call left the revision alone, so the same change set is still
  // valid here.
  const {proposalId} = await call("review_changes", changes)
  const cards = workbench.page.getByText(/Proposed change \d/)
  await expect.poll(() => cards.count()).toBe(2)
  // An answered card no longer counts, so "first" means the range edit for Accept and the deletion
  // for Reject.
  await workbench.page.getByRole("button", {name: "Accept", exact: true}).first().click()
  await workbench.page.getByRole("button", {name: "Reject", exact: true}).first().click()
  expect(await call("get_review_status", {...here, proposalId})).toMatchObject({
    accepted: 1,
    rejected: 1,
    status: "partially_accepted",
  })
  // Saving happens some time after the decision, hence the polling. The file gets "FIRST" and the
  // typed word, and the rejected deletion leaves the last paragraph in place.
  await expect
    .poll(() => workbench.read("a.md"))
    .toBe("# One\r\n\r\nFIRST\r\n\r\n## Two\r\n\r\nsecond [x](y.md) typed\r\n")
  // Accepting one edit has moved the revision on, so the same set is now outdated.
  await expect(call("review_changes", changes)).rejects.toThrow("REVISION_CONFLICT")

  expect(await call("open_document", {fileId: b})).toMatchObject({editor: {language: "markdown"}})
  // The file lies outside the notes and is reachable only through a link inside them. The link
  // shows up in the list, but its target decides whether it may be read.
  await writeFile(join(workbench.home, "secret.md"), "key\n")
  await symlink(join(workbench.home, "secret.md"), workbench.path("x.md"))
  const linked = async () => (await call("list_documents", {query: "x.md"})).documents[0]
  // The new link appears in the list only once the window has noticed it.
  await expect.poll(linked).toBeTruthy()
  const {id: fileId} = await linked()
  for (const tool of ["read_document", "open_document"])
    await expect(call(tool, {fileId}), tool).rejects.toThrow("Document is outside the workspace")
  // The user can open the link in the window. The workspace tool then still gives its document ID,
  // but a tool that names this document is refused.
  await workbench.open("x.md")
  const {activeEditor: secret} = await call("workspace")
  await expect(call("selection", {documentId: secret.documentId})).rejects.toThrow("outside the workspace")
  await workbench.open("b.md")
  // The ID still belongs to a.md, while b.md is now in front.
  await expect(call("document_info", here)).rejects.toThrow("DOCUMENT_CHANGED")
})

it("proposes in code files, and opens nothing in the middle of a sentence", async () => {
  const call = await start({"a.md": "text\n", "code.ts": "let a = 1\nlet b = 2\n"})
  const {files} = await call("list_files", {query: "code"})
  await workbench.open("a.md")
  await workbench.goToEnd()
  // Left without await on purpose: the request has to be pending while the typing below goes on.
  const opened = call("open_document", {fileId: files[0].id})
  // With 60 ms between keys the 17 characters take about a second, long enough for a tab switch to
  // fall into the sentence if the tool didn't wait for a pause.
  await workbench.page.keyboard.type(" a whole sentence", {delay: 60})
  const {editor} = await opened
  // The whole sentence must have landed in a.md, with none of it in the code file.
  await expect.poll(() => workbench.read("a.md")).toBe("text a whole sentence\n")

  const here = {documentId: editor.documentId}
  expect(await call("get_capabilities", here)).toMatchObject({markdownBlocks: false, textRanges: true})
  // In "let b = 2" the digit is the ninth character, so columns 9 to 10 capture just that.
  const range = {start: {line: 2, column: 9}, end: {line: 2, column: 10}}
  const {rangeId} = await call("read_text_range", {...here, baseRevision: editor.revision, ...range})
  const edits = [{type: "replaceRange", rangeId, text: "3"}]
  await call("review_changes", {...here, baseRevision: editor.revision, edits})
  expect(await call("cancel_review", here)).toEqual({cancelled: true})
  // The same range and revision work a second time, because dismissing a review leaves the text
  // unchanged.
  await call("review_changes", {...here, baseRevision: editor.revision, edits})
  await workbench.page.getByRole("button", {name: "Accept", exact: true}).first().click()
  await expect.poll(() => workbench.read("code.ts")).toBe("let a = 1\nlet b = 3\n")
})
