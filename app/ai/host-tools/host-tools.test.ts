/*
 * Exercises the request handler without a window. Fake adapters stand for a workspace at /notes/
 * and an open Dart document at revision 3, while the registry, the argument checks and the tools
 * are the real ones. Requests are built by small helpers whose defaults are valid, so that a test
 * spells out only what it wants to be wrong. The handler and its mocks are shared by all tests
 * here.
 */
import {expect, it, vi} from "vitest"
import type {HostToolRequest} from "../../../packages/core/channels/host-tools"
import {createHostToolHandler, createToolRegistry, hostToolDefinitions} from "./host-tools"
import {validateToolArguments} from "./schema"
import type {HostToolAdapters} from "./tool"

/**
 * The revision must agree with baseRevision in the edit helper, or the proposals below would end
 * as conflicts.
 */
const info = {documentId: "d", revision: 3, readOnly: false, language: "dart", totalLines: 1}
const textEditor = {
  getDocumentInfo: () => info,
  getCapabilities: () => ({...info, selection: true, textRanges: true, reviewTextEdits: true}),
  readTextRange: vi.fn(() => ({rangeId: "r"})),
  reviewChanges: vi.fn(() => ({proposalId: "p", total: 1})),
  previewChanges: vi.fn(() => ({before: "a", after: "b"})),
}
/**
 * The root ends in a slash while requests name "/notes", so calls that pass also show that the two
 * spellings count as one workspace. The file list holds a single string as long as the result
 * limit; the quotes and field names of its JSON take it over.
 */
const adapters = {
  workspace: () => ({
    getContext: () => ({rootPath: "/notes/"}),
    assertActiveInside: async () => {},
    listFiles: () => ({files: ["x".repeat(2_097_152)], total: 1}),
  }),
  // Behaves as when code is in front: block tools fail with this message, and get_capabilities has
  // to turn the error into markdownBlocks false.
  editor() {
    throw new Error("Please open an editable Markdown note in visual mode first.")
  },
  textEditor: () => textEditor,
  revealDocument: vi.fn(),
  untilUserPauses: async () => {},
} as unknown as HostToolAdapters
const handle = createHostToolHandler(adapters)

type Scope = HostToolRequest["scope"]
/**
 * The given fields are spread last, so a test can also replace the valid version or window.
 */
const request = (more: object, scope: Partial<Scope> = {}) =>
  ({
    id: "1",
    version: 1,
    windowId: 7,
    pluginId: "assistant",
    scope: {permission: "workspace-write", workspaceRoot: "/notes", ...scope},
    ...more,
  }) as HostToolRequest
const run = (value: HostToolRequest) => handle(value, new AbortController().signal)
const call = (name: string, args: unknown, scope?: Partial<Scope>) =>
  run(request({operation: "call", call: {version: 1, name: `folivant_${name}`, arguments: args}}, scope))
/**
 * Gives the arguments shared by preview and review; a test overrides baseRevision to make them
 * outdated.
 */
const edit = (...edits: object[]) => ({documentId: "d", baseRevision: 3, edits})

it("offers what the user allows", async () => {
  const namesFor = async (permission: Scope["permission"]) => {
    const {tools} = (await run(request({operation: "list"}, {permission}))) as {tools: {name: string}[]}
    return tools.map(({name}) => name)
  }
  // The tool for proposing must go with the permission, while the preview stays, because it only
  // reads.
  expect(await namesFor("workspace-write")).toContain("folivant_review_changes")
  const readOnly = await namesFor("read-only")
  expect(readOnly).not.toContain("folivant_review_changes")
  expect(readOnly).toEqual(expect.arrayContaining(["folivant_preview_changes", "folivant_open_document"]))
  // Registering the first definition twice must fail and name it.
  const [tool] = hostToolDefinitions
  expect(() => createToolRegistry([tool!, tool!])).toThrow("Invalid or duplicate tool: folivant_workspace")
})

it("refuses what it must, each with its code", async () => {
  // Some requests are wrong in several ways, which pins the order of the checks. The read-only
  // review_changes call also has null arguments and another root, yet must fail for its
  // permission. Likewise "toString" must be unknown, although plain objects inherit a member of
  // that name.
  const refusals: [Promise<unknown>, string][] = [
    [run(request({operation: "list", version: 2})), "INVALID_REQUEST"],
    [run(request({operation: "list", windowId: 1.5})), "INVALID_REQUEST"],
    [run(request({operation: "list"}, {permission: "all" as never})), "INVALID_REQUEST"],
    [call("toString", {}), "UNKNOWN_TOOL"],
    [call("review_changes", null, {permission: "read-only", workspaceRoot: "/x"}), "PERMISSION_DENIED"],
    [call("list_files", {}, {workspaceRoot: "/other"}), "WORKSPACE_CHANGED"],
    [call("list_files", []), "INVALID_ARGUMENTS: Expected an arguments object"],
    [call("list_files", {limit: 3.5}), "INVALID_ARGUMENTS: Invalid arguments.limit"],
    [call("list_files", {constructor: 1}), "INVALID_ARGUMENTS: Invalid arguments"],
    [call("list_files", {query: "x".repeat(1_048_576)}), "INVALID_ARGUMENTS: Tool arguments exceed 1 MiB"],
    [call("list_files", {}), "RESULT_TOO_LARGE"],
    [call("document_info", {documentId: "old"}), "DOCUMENT_CHANGED"],
    [call("document_outline", {documentId: "d"}), "Please open an editable Markdown note"],
    [call("review_changes", {...edit({type: "deleteBlock", blockId: "b"}), baseRevision: 2}), "Please open"],
    [
      call("review_changes", {...edit({type: "replaceRange", rangeId: "r", text: ""}), baseRevision: 2}),
      "REVISION_CONFLICT",
    ],
    [
      call("review_changes", edit({type: "insertAtCursor", cursorId: "c", text: "a", markdown: "a"})),
      "INVALID_ARGUMENTS: Invalid arguments.edits[]",
    ],
  ]
  // A string given to toThrow matches any part of the message, so a bare code is enough.
  for (const [answer, message] of refusals) await expect(answer).rejects.toThrow(message)
  // The workspace tool answers even for another root, since a session needs it to find out the
  // right one.
  expect(await call("workspace", {}, {workspaceRoot: "/other"})).toMatchObject({
    windowId: 7,
    activeEditor: info,
  })
})

it("proposes edits and changes nothing", async () => {
  // Uses the legacy markdown field on a code document, so the edit has to be renamed on its way to
  // the editor.
  const change = edit({type: "insertAtCursor", cursorId: "c", markdown: "new"})
  expect(await call("preview_changes", change, {permission: "read-only"})).toEqual({before: "a", after: "b"})
  expect(await call("apply_changes", change)).toMatchObject({
    proposalId: "p",
    status: "pending_review",
    applied: false,
  })
  // The editor must receive text instead of markdown, with the rest of the arguments unchanged.
  expect(textEditor.reviewChanges).toHaveBeenCalledWith({
    ...change,
    edits: [{type: "insertAtCursor", cursorId: "c", text: "new"}],
  })
  // The fake editor claims it can review edits, so the false here can come only from the session's
  // permission.
  expect(await call("get_capabilities", {documentId: "d"}, {permission: "read-only"})).toMatchObject({
    reviewTextEdits: false,
    markdownBlocks: false,
    workspaceSearch: false,
  })
})

it("names the place that doesn't fit", () => {
  const schema = {type: "array" as const, maxItems: 2, items: {type: "integer" as const, minimum: 0}}
  const check = (value: unknown) => () => validateToolArguments(schema, value, "arguments")
  expect(check([0, 5])).not.toThrow()
  // 1e300 counts as an integer for Number.isInteger, so a plain integer test would let it through.
  // The brackets in the message point to an item of the array.
  for (const wrong of [["5"], [-1], [1e300], [0.5]]) expect(check(wrong)).toThrow("Invalid arguments[]")
  // The pattern is anchored at the end, so an error that names an item would not match: too many
  // items is a fault of the array itself.
  expect(check([1, 2, 3])).toThrow(/Invalid arguments$/)
})
