/*
 * Lets an assistant read the document in front, find its way to a place in it and check text meant
 * for it. Tools for raw text, selections and review receipts accept any text editor, while those
 * that work with blocks need a Markdown page. Reading yields a revision along with IDs of ranges,
 * selections and blocks, and the edit tools take these back later. That is why a range is captured
 * only against the current revision.
 */
import {integerSchema, strictObjectSchema, stringSchema} from "./schema"
import {
  defineEditorTool,
  type HostTool,
  requireMarkdownAgent,
  requireTextEditor,
  type ToolArguments,
  type ToolContext,
} from "./tool"
import {HostToolError} from "./tool-error"

/**
 * Beyond this upper bound neighbouring integers can no longer be told apart as numbers, so two
 * different revisions could compare as equal.
 */
export const revisionSchema = integerSchema(0, Number.MAX_SAFE_INTEGER)
const countSchema = integerSchema(1, 10_000_000)
const positionSchema = strictObjectSchema({line: countSchema, column: countSchema}, ["line", "column"])

/** What the editor in front can do for this session. */
function readCapabilities({documentId}: ToolArguments, context: ToolContext) {
  const {request, adapters} = context
  // Throws for a document that is no longer the active one, so the answer can't describe another
  // editor than the caller means.
  const editor = requireTextEditor(context, documentId)
  const capabilities = editor.getCapabilities()
  // Stays false when asking for the page throws, which is the normal case for code and plain text
  // and must not fail the whole tool.
  let markdownBlocks = false
  try {
    // Having a page is not enough: it must show the very document that was asked about, or block
    // IDs would belong to another text.
    markdownBlocks = adapters.editor().documentId === documentId
  } catch {
    // There is no page: the source is shown, or another kind of text.
  }
  // The editor's own report comes first and the fields below override it. An editor that can
  // review edits still reports false in a read-only session. The last two fields tell the caller
  // how to count: a character that takes two UTF-16 units at the start of a line puts the next one
  // in column 3.
  return {
    ...capabilities,
    markdownBlocks,
    reviewTextEdits: capabilities.reviewTextEdits && request.scope.permission !== "read-only",
    workspaceSearch: Boolean(adapters.workspace().searchWorkspace),
    requiresReview: true,
    positionEncoding: "utf-16",
    positionBase: 1,
  }
}

/** Tools that read the active document. */
export const documentTools: HostTool[] = [
  defineEditorTool(
    "get_capabilities",
    "Read actual active editor capabilities before choosing tools. Text ranges and review work across Markdown, source, code and plain text. Markdown block tools require markdownBlocks=true. Session read-only permissions disable edits even for a writable document.",
    {},
    readCapabilities,
  ),
  defineEditorTool(
    "read_text_range",
    "Capture exact raw text in any active text editor without moving selection or focus. Positions use one-based lines and UTF-16 columns; end is exclusive. Supply current baseRevision from document_info. Maximum 200 lines/30000 raw characters. Returns rangeId for replaceRange edits; equal start/end captures an insertion point. Read a new range after any content edit.",
    {
      properties: {baseRevision: revisionSchema, start: positionSchema, end: positionSchema},
      required: ["baseRevision", "start", "end"],
    },
    ({documentId, baseRevision, start, end}, context) => {
      const editor = requireTextEditor(context, documentId)
      // Not every text editor has this method. Its absence is reported before the revision is
      // compared, since reading again would not help.
      if (!editor.readTextRange)
        throw new HostToolError("UNSUPPORTED_CAPABILITY", "This editor does not support text ranges")
      if (editor.getDocumentInfo().revision !== baseRevision)
        throw new HostToolError(
          "REVISION_CONFLICT",
          "Document changed. Read metadata and the affected range again.",
        )
      // The fields are passed one by one, so the editor gets just these four.
      return editor.readTextRange({documentId, baseRevision, start, end})
    },
  ),
  defineEditorTool(
    "get_review_status",
    "Read an editor approval receipt by proposalId. A successful review_changes call only creates pending review. Inspect accepted/rejected/outdated/remaining counts and reviewPending to distinguish partial approval from completion; outdated edits are gone because the user changed their text. Accepted is an approval history record; subsequent edits or undo may change the document. Receipts are bounded to the latest 100 proposals per live editor.",
    {properties: {proposalId: stringSchema()}, required: ["proposalId"]},
    ({documentId, proposalId}, context) => {
      // Receipts are asked of the editor that is active now, so the document has to be in front
      // again before its proposals can be looked up.
      const editor = requireTextEditor(context, documentId)
      // Optional as well: an editor may take part in reading without keeping receipts.
      if (!editor.getReviewStatus)
        throw new HostToolError("UNSUPPORTED_CAPABILITY", "This editor does not expose review status")
      const receipt = editor.getReviewStatus(proposalId as string) as object
      // Placed after the receipt so that it is the revision of this moment. Compared with an
      // earlier one, it shows whether the text has moved on since.
      return {...receipt, currentRevision: editor.getDocumentInfo().revision}
    },
  ),
  defineEditorTool(
    "document_info",
    "Read metadata, language and current revision of the active text editor document, including plain text, code and Markdown.",
    {},
    ({documentId}, context) => requireTextEditor(context, documentId).getDocumentInfo(),
  ),
  defineEditorTool(
    "document_outline",
    "Read document heading tree with stable block IDs. Prefer this over reading the entire document.",
    {},
    (args, context) => requireMarkdownAgent(args, context).getDocumentOutline(),
  ),
  defineEditorTool(
    "list_blocks",
    "List block IDs, types and lengths without loading the whole document.",
    {properties: {offset: integerSchema(0, 1_000_000), limit: integerSchema(1, 100)}},
    (args, context) =>
      requireMarkdownAgent(args, context).listBlocks(args.offset as number, args.limit as number),
  ),
  defineEditorTool(
    "read_range",
    "Read exact Markdown from a block or inclusive block range.",
    {properties: {startBlockId: stringSchema(), endBlockId: stringSchema()}, required: ["startBlockId"]},
    (args, context) =>
      requireMarkdownAgent(args, context).readRange(args.startBlockId as string, args.endBlockId as string),
  ),
  defineEditorTool(
    "read_section",
    "Read a heading and its section using a heading block ID.",
    {properties: {headingBlockId: stringSchema()}, required: ["headingBlockId"]},
    (args, context) => requireMarkdownAgent(args, context).readSection(args.headingBlockId as string),
  ),
  defineEditorTool(
    "search_document",
    "Search current document text and return matching block IDs/excerpts.",
    {properties: {query: stringSchema(), limit: integerSchema(1, 100)}, required: ["query"]},
    (args, context) =>
      requireMarkdownAgent(args, context).searchDocument(args.query as string, args.limit as number),
  ),
  defineEditorTool(
    "document_references",
    "List image, link and embedded plugin references, optionally restricted to block IDs.",
    {properties: {blockIds: {type: "array", minItems: 1, maxItems: 100, items: stringSchema()}}},
    (args, context) =>
      requireMarkdownAgent(args, context).collectDocumentReferences(args.blockIds as string[]),
  ),
  defineEditorTool(
    "selection",
    "Read the current exact selected text or cursor in any active text editor: Markdown, Markdown source, plain text or code (including Dart). Returns text, selectionId, language and document revision without changing content. Markdown block edit tools require a visual Markdown document; reading code selections does not.",
    {},
    ({documentId}, context) => {
      // All reads below happen without waiting in between, so the revision and the selection
      // describe the same state of the text. The selection context is preferred, and getSelection
      // is asked only if that gives null or undefined.
      const editor = requireTextEditor(context, documentId)
      const info = editor.getDocumentInfo()
      // Marked cells of a table are no selection of the text.
      const selection = editor.getSelectionContext() ?? editor.getSelection()
      // Fields of the selection win over those of the document. The text is repeated as markdown
      // only for Markdown documents; for other languages the condition gives false, and spreading
      // false adds no field.
      return {...info, ...selection, ...(info.language === "markdown" && {markdown: selection.text})}
    },
  ),
]

/** Tools that show a place in the active document, or check what could be written there. */
export const guidanceTools: HostTool[] = [
  defineEditorTool(
    "reveal_block",
    "Show the document and scroll to an existing block. Does not modify content.",
    {properties: {blockId: stringSchema()}, required: ["blockId"], effect: "navigate"},
    async (args, context) => {
      // Showing another place while the user types would take the text away from under the keys,
      // so this waits first. The signal lets a cancelled request be noticed during the wait.
      await context.adapters.untilUserPauses(context.signal)
      // Resolved after the wait on purpose: the user may have switched documents meanwhile, and an
      // editor fetched earlier could be the wrong one.
      const agent = requireMarkdownAgent(args, context)
      // The document comes to the front before the scrolling, so that the block is revealed in a
      // view the user can see. Both are skipped if no fitting page was found.
      context.adapters.revealDocument()
      agent.revealBlock(args.blockId as string)
      return {revealed: true}
    },
  ),
  defineEditorTool(
    "validate_markdown",
    "Validate proposed Markdown before inserting; does not modify document.",
    {properties: {markdown: {type: "string", maxLength: 200_000}}, required: ["markdown"]},
    (args, context) => requireMarkdownAgent(args, context).validateMarkdown(args.markdown as string),
  ),
  defineEditorTool(
    "validate_diagram",
    "Validate PlantUML with the configured diagram service. Does not modify document.",
    {
      properties: {language: {type: "string", enum: ["plantuml"]}, source: stringSchema(100_000)},
      required: ["language", "source"],
    },
    (args, context) =>
      requireMarkdownAgent(args, context).validateDiagram(args.language as string, args.source as string),
  ),
]
