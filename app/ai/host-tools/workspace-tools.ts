/*
 * Declares the tools with which an assistant looks around a workspace, opens a document and
 * searches texts. Each entry pairs a parameter schema with an execute function that hands the
 * arguments on to the workspace API or the adapters. The functions cast arguments without checking
 * them, so the casts hold only for values that fit the schema. Rules that span two fields or
 * depend on a file's content are left to the workspace API.
 */
import {errorMessage} from "../../../packages/core"
import type {TextQuery} from "../workspace/search-text"
import {integerSchema, type ParameterSchema, strictObjectSchema, stringSchema} from "./schema"
import {type HostTool, requireTextEditor} from "./tool"
import {HostToolError} from "./tool-error"

/**
 * The query has no minLength, because an empty one means no filter. Its length and the limit of 1
 * to 100 match what the API's own paging accepts; a wider range here would only move the failure
 * there.
 */
const pagingSchema = strictObjectSchema({
  query: {type: "string", maxLength: 200},
  offset: integerSchema(0, 1_000_000),
  limit: integerSchema(1, 100),
})
/**
 * This bounds each line alone. That endLine isn't before startLine, and that at most 200 lines are
 * asked for, is checked by readDocument.
 */
const lineSchema = integerSchema(1, 10_000_000)
/**
 * The same bounds as isGlobList in the workspace API: up to 20 patterns of 1 to 200 characters.
 */
const globsSchema: ParameterSchema = {type: "array", maxItems: 20, items: stringSchema()}

/** Tools that read the workspace, whatever document is open. */
export const workspaceTools: HostTool[] = [
  {
    name: "folivant_workspace",
    description:
      "Read this Folivant window workspace, selected/open files, and current editor document ID/revision. Call first; workspace file IDs and editor document IDs are distinct. No document content is changed.",
    effect: "read",
    parameters: strictObjectSchema(),
    execute(_, context) {
      const {request, adapters} = context
      // This stands outside of the try, so a missing workspace fails the call, while a missing
      // editor only leaves activeEditor null.
      const workspace = {...adapters.workspace().getContext(), windowId: request.windowId}
      try {
        return {...workspace, activeEditor: requireTextEditor(context).getDocumentInfo()}
      } catch (error) {
        // requireTextEditor also throws when the call is aborted. Without this line a cancelled
        // call would be answered as if just the editor were unavailable.
        context.signal.throwIfAborted()
        return {...workspace, activeEditor: null, editorUnavailable: errorMessage(error)}
      }
    },
  },
  {
    name: "folivant_list_files",
    description:
      "List workspace files with stable file IDs and selected/opened flags. Paginate using offset/limit.",
    effect: "read",
    parameters: pagingSchema,
    execute: (paging, {adapters}) => adapters.workspace().listFiles(paging),
  },
  {
    name: "folivant_list_documents",
    description:
      "List readable workspace documents. Use returned file ID with read_document or open_document.",
    effect: "read",
    parameters: pagingSchema,
    execute: (paging, {adapters}) => adapters.workspace().listDocuments(paging),
  },
  {
    name: "folivant_read_document",
    description:
      "Read 1–200 lines from a workspace file ID. Uses live unsaved content where available. No normalization or saving.",
    effect: "read",
    parameters: strictObjectSchema({fileId: stringSchema(), startLine: lineSchema, endLine: lineSchema}, [
      "fileId",
    ]),
    execute: ({fileId, ...lines}, {adapters}) => adapters.workspace().readDocument(fileId as string, lines),
  },
  {
    name: "folivant_open_document",
    description:
      "Open an existing workspace text document by file ID. Returns the active text editor document ID/revision for Markdown, plain text or code. Does not create a file or insert content.",
    effect: "navigate",
    parameters: strictObjectSchema({fileId: stringSchema()}, ["fileId"]),
    async execute({fileId}, {adapters, signal}) {
      // The wait comes first, so that the document doesn't change under a user who is in the
      // middle of a word. If it rejects, nothing is opened.
      await adapters.untilUserPauses(signal)
      return adapters.openDocument(fileId as string, signal)
    },
  },
  {
    name: "folivant_search_workspace",
    description:
      "Search workspace text content, including unsaved open documents, without opening or saving files. Literal text search with optional relative path include/exclude globs. Returns one-based line/UTF-16 column positions, bounded previews and explicit truncation. Open a matched file then read_text_range at its current editor revision before proposing edits.",
    effect: "read",
    parameters: strictObjectSchema(
      {
        query: stringSchema(),
        caseSensitive: {type: "boolean"},
        wholeWord: {type: "boolean"},
        includes: globsSchema,
        excludes: globsSchema,
        limit: integerSchema(1, 100),
      },
      ["query"],
    ),
    execute(query, {adapters, signal}) {
      const workspace = adapters.workspace()
      // The method exists only on an API that was created with a search source.
      if (!workspace.searchWorkspace)
        throw new HostToolError("UNSUPPORTED_CAPABILITY", "Workspace content search is unavailable")
      return workspace.searchWorkspace(query as unknown as TextQuery, signal)
    },
  },
]
