/*
 * Gives an assistant the means to preview, propose and dismiss edits of the open document.
 * Previews and proposals take the same arguments and go through one resolver, which picks the
 * editor, compares the document's revision with the one the caller read and rewrites the edits
 * into the form that editor takes. Only then does the editor get the set, either to work out the
 * text before and after or to hold it for the user's decision. Dismissing a review needs just the
 * document's ID.
 */
import type {AgentDocumentInfo, ReviewProposal} from "../../../packages/plugin-core"
import {revisionSchema} from "./document-tools"
import {type ParameterSchema, strictObjectSchema, stringSchema} from "./schema"
import {
  defineEditorTool,
  documentIdSchema,
  type HostTool,
  requireMarkdownAgent,
  requireTextEditor,
  type ToolArguments,
  type ToolContext,
} from "./tool"
import {HostToolError} from "./tool-error"

type Edit = Record<string, unknown>

const id = stringSchema()
/**
 * The limit holds for one edit. Fifty edits of this size would not get through together, because
 * the request handler also limits the length of all arguments as JSON.
 */
const newText: ParameterSchema = {type: "string", maxLength: 200_000}

/**
 * Whatever is listed in fields becomes required along with the type, so a variant has no optional
 * parts.
 */
const editSchema = (types: string[], fields: Record<string, ParameterSchema>) =>
  strictObjectSchema({type: {type: "string", enum: types}, ...fields}, ["type", ...Object.keys(fields)])

/**
 * Two edit types appear twice, once with markdown and once with text, so a caller has to give
 * exactly one of them. An insertAtCursor edit with both fits neither variant and is refused.
 */
const CHANGE_SET_PARAMS = strictObjectSchema(
  {
    documentId: documentIdSchema,
    baseRevision: revisionSchema,
    edits: {
      type: "array",
      minItems: 1,
      maxItems: 50,
      items: {
        oneOf: [
          editSchema(["replaceRange"], {rangeId: id, text: newText}),
          editSchema(["insertAtCursor"], {cursorId: id, markdown: newText}),
          editSchema(["insertAtCursor"], {cursorId: id, text: newText}),
          editSchema(["replaceSelection"], {selectionId: id, markdown: newText}),
          editSchema(["replaceSelection"], {selectionId: id, text: newText}),
          editSchema(["replaceBlock", "insertBefore", "insertAfter"], {blockId: id, markdown: newText}),
          editSchema(["deleteBlock"], {blockId: id}),
        ],
      },
    },
  },
  ["documentId", "baseRevision", "edits"],
)

/** Edits of places that were captured earlier, which any text editor can make. */
const isTextEdit = ({type}: Edit) =>
  ["replaceRange", "insertAtCursor", "replaceSelection"].includes(type as string)

/**
 * An insertAtCursor edit with markdown "new" leaves here with text "new" instead. The ?? keeps an
 * empty text, which is how a range is emptied.
 */
const asTextEdit = ({text, markdown, ...edit}: Edit): Edit => ({...edit, text: text ?? markdown})
/**
 * The opposite renaming, for the Markdown page. A deleteBlock edit has no text and passes through
 * as it is, without gaining an undefined markdown field.
 */
const asMarkdownEdit = ({text, ...edit}: Edit): Edit =>
  text === undefined ? edit : {...edit, markdown: text}

interface ChangeTarget {
  info: AgentDocumentInfo
  proposal: ReviewProposal
  /**
   * Narrowed to the two calls made on it, so that a text editor and a Markdown page both fit this
   * field.
   */
  editor: Pick<ReturnType<typeof requireTextEditor>, "previewChanges" | "reviewChanges">
}

/** The editor that makes a set of changes: edits of blocks need a Markdown page. */
function resolveChangeTarget(args: ToolArguments, context: ToolContext): ChangeTarget {
  const edits = args.edits as Edit[]
  // A single block edit sends the whole set to the Markdown page, including the range and cursor
  // edits in it.
  const isText = edits.every(isTextEdit)
  const editor = isText ? requireTextEditor(context, args.documentId) : requireMarkdownAgent(args, context)
  const info = editor.getDocumentInfo() as AgentDocumentInfo
  // The editor is resolved before this comparison, so a block edit without a Markdown page fails
  // for want of the page, even if its revision is old too.
  if (info.revision !== args.baseRevision)
    throw new HostToolError(
      "REVISION_CONFLICT",
      "Document changed. Read the affected content again and generate a new change set.",
    )
  // Builds a new object and new edits, so the arguments of the request stay as they came.
  const proposal = {...args, edits: edits.map(isText ? asTextEdit : asMarkdownEdit)}
  return {info, proposal, editor: editor as ChangeTarget["editor"]}
}

function reviewChanges(args: ToolArguments, context: ToolContext) {
  const {info, proposal, editor} = resolveChangeTarget(args, context)
  // Proposing comes before revealing: if the editor throws on the set, the document is not brought
  // to the front.
  const receipt = editor.reviewChanges(proposal) as object
  context.adapters.revealDocument()
  // Later fields win. A status or applied field in the receipt can't replace the fixed ones below,
  // which tell the assistant that nothing has been applied yet.
  return {
    ...info,
    ...receipt,
    status: "pending_review",
    applied: false,
    reviewPending: true,
    message:
      "Proposed edits are awaiting user acceptance in the editor. The document is unchanged. Tell the user to review and accept or reject there; do not report the edits as applied.",
  }
}

const changeTool = (name: string, tool: Omit<HostTool, "name" | "parameters">): HostTool => ({
  name: `folivant_${name}`,
  parameters: CHANGE_SET_PARAMS,
  ...tool,
})

/**
 * Shared by two tool names, so both propose in the same way. The write effect keeps them from
 * read-only sessions, although the text itself waits for the user.
 */
const review: Omit<HostTool, "name" | "parameters"> = {
  description:
    "Propose requested edits in the editor for user accept/reject, including plain text and code such as Dart. Use replaceRange with rangeId from read_text_range, or replaceSelection/insertAtCursor with captured IDs and text; the legacy markdown field is also accepted for code. Block-ID edits require visual Markdown. All AI document changes require review, including edits whose scope was confirmed in chat. No content changes until the user accepts in the editor. Report pending review, never claim edits were applied. Preserve all unrelated text, whitespace and markers.",
  effect: "write",
  execute: reviewChanges,
}

/** Tools that propose edits. None of them changes a text: that is the user's decision, made in the editor. */
export const changeTools: HostTool[] = [
  changeTool("preview_changes", {
    description:
      "Preview exact before/after source without applying edits. For any text/code document use replaceRange with rangeId from read_text_range, or replaceSelection/insertAtCursor with captured IDs and text. The legacy markdown field is also accepted. Block-ID edits require a visual Markdown document.",
    effect: "read",
    // Goes through the same checks as a proposal, so a revision that is too old for a review is
    // also refused here.
    execute(args, context) {
      const {proposal, editor} = resolveChangeTarget(args, context)
      return editor.previewChanges(proposal)
    },
  }),
  // The name by which older sessions ask for a review.
  changeTool("apply_changes", {...review, hidden: true}),
  changeTool("review_changes", review),
  defineEditorTool(
    "cancel_review",
    "Dismiss pending edit review in any text/code document without modifying content.",
    {effect: "navigate"},
    ({documentId}, context) => {
      requireTextEditor(context, documentId).cancelReview()
      return {cancelled: true}
    },
  ),
]
