/*
 * Lets callers reach whichever workspace, editor or text document is at hand, and makes a Markdown
 * editor usable as a plain text document. Providers are registered as functions; a getter hands
 * its registry to `provided` together with the sentence for the case that nothing is there. The
 * second half wraps an EditorAgent in a TextEditorContext: selections come out with `markdown`
 * renamed to `text`, edits go in with `text` renamed to `markdown`, and the rest is passed through
 * to the agent. One context is kept per agent, so repeated requests get the same object.
 */
import {provided, providerRegistry} from "./registry"

/** The document that an agent works on. */
export interface AgentDocumentInfo {
  documentId?: string
  path?: string
  revision?: number
  readOnly?: boolean
  language?: string
  [more: string]: unknown
}

/** A selection that an agent remembers under an id. */
export interface CapturedSelection {
  selectionId: string
  markdown: string
  empty: boolean
  blockIds: string[]
}

export interface TextSelection {
  selectionId: string
  text: string
  empty: boolean
  /** Of a Markdown document. */
  blockIds?: string[]
}

type Fields = Record<string, unknown>

/** Edits that the user accepts or rejects one by one. */
export interface ReviewProposal extends Fields {
  edits: Fields[]
}

/** The agent of a visual Markdown editor, as far as a text editor context needs it. */
export interface EditorAgent {
  getDocumentInfo(): AgentDocumentInfo
  /**
   * Preferred over `getDocumentInfo` when a text editor context is made from this agent.
   */
  getTextDocumentInfo?(): AgentDocumentInfo
  getSelection(): CapturedSelection
  getSelectionContext?(): CapturedSelection | null
  setContextSelection(selection: unknown): unknown
  readTextRange?(range: unknown): unknown
  getReviewStatus?(id: string): unknown
  previewChanges(proposal: ReviewProposal): unknown
  reviewChanges(proposal: ReviewProposal, options?: unknown): unknown
  cancelReview(): unknown
}

/** Any text document, as the host tools and plugins see it. New text of an edit stands in its `text`. */
export interface TextEditorContext {
  getDocumentInfo(): AgentDocumentInfo
  getSelection(): TextSelection
  getSelectionContext(): TextSelection | null
  setContextSelection(selection: unknown): unknown
  getCapabilities(): AgentDocumentInfo & {
    selection: boolean
    textRanges: boolean
    reviewTextEdits: boolean
    reviewStatus: boolean
    markdownBlocks: boolean
  }
  readTextRange?(range: unknown): unknown
  getReviewStatus?(id: string): unknown
  previewChanges(proposal: ReviewProposal): unknown
  reviewChanges(proposal: ReviewProposal, options?: unknown): unknown
  cancelReview(): unknown
}

const workspaceAgents = providerRegistry<() => object | null | undefined>("workspace-agent")
const editorAgents = providerRegistry<() => EditorAgent | null | undefined>("editor-agent")
const textEditorContexts = providerRegistry<() => TextEditorContext | null | undefined>("text-editor-context")

export const registerWorkspaceAgentAPI = workspaceAgents.register
/**
 * `Api` is only asserted: nothing here checks that the provider's object has the members the
 * caller names.
 */
export const getWorkspaceAgentAPI = <Api extends object = object>() =>
  provided(workspaceAgents, "No workspace document API is available") as Api

export const registerEditorAgentAPI = editorAgents.register
export const getEditorAgentAPI = () =>
  provided(editorAgents, "Please open an editable Markdown note in visual mode first.")

export const registerTextEditorContextAPI = textEditorContexts.register
export const getTextEditorContextAPI = () =>
  provided(textEditorContexts, "Please open a text document first.")

// ------------------------------------------------------------------------------ a Markdown editor as a text editor

const asText = ({selectionId, markdown, empty, blockIds}: CapturedSelection): TextSelection => ({
  selectionId,
  text: markdown,
  empty,
  blockIds,
})

/**
 * Turns {blockId: "b", text: "new"} into {blockId: "b", markdown: "new"}. An edit without `text`
 * keeps its other members, a `markdown` of its own included; where both are given, `text` wins.
 * The test is for undefined, so an empty text still arrives as an empty `markdown`. Proposal and
 * edits are copied, which leaves the caller's objects unchanged.
 */
const asMarkdownEdits = (proposal: ReviewProposal): ReviewProposal => ({
  ...proposal,
  edits: proposal.edits.map(({text, ...edit}) => (text === undefined ? edit : {...edit, markdown: text})),
})

function createContext(agent: EditorAgent): TextEditorContext {
  // Asks the agent at each call, so revision and `readOnly` are those of the moment. `language`
  // comes after the spread and so overrides whatever the agent reports.
  const getDocumentInfo = () => ({
    ...(agent.getTextDocumentInfo?.() ?? agent.getDocumentInfo()),
    language: "markdown",
  })
  const context: TextEditorContext = {
    getDocumentInfo,
    getSelection: () => asText(agent.getSelection()),
    getSelectionContext() {
      const selection = agent.getSelectionContext?.()
      return selection ? asText(selection) : null
    },
    setContextSelection: selection => agent.setContextSelection(selection),
    getCapabilities() {
      // The flags follow the spread and win over members of the same name in the info. An agent
      // that says nothing about `readOnly` counts as editable: undefined gives `reviewTextEdits`
      // true.
      const info = getDocumentInfo()
      return {
        ...info,
        selection: true,
        textRanges: Boolean(agent.readTextRange),
        reviewTextEdits: !info.readOnly,
        reviewStatus: Boolean(agent.getReviewStatus),
        markdownBlocks: true,
      }
    },
    previewChanges: proposal => agent.previewChanges(asMarkdownEdits(proposal)),
    // Collected as a rest parameter, so that a call without options reaches the agent with one
    // argument instead of a second one that is undefined.
    reviewChanges: (proposal, ...options) => agent.reviewChanges(asMarkdownEdits(proposal), ...options),
    cancelReview: () => agent.cancelReview(),
  }
  // Optional methods are set only if the agent has them when the context is made, so callers can
  // test for their presence. Calling through `agent` keeps it as `this`.
  if (agent.readTextRange) context.readTextRange = range => agent.readTextRange!(range)
  if (agent.getReviewStatus) context.getReviewStatus = id => agent.getReviewStatus!(id)
  return context
}

/**
 * Held weakly: an entry lasts no longer than its agent, even though the context's functions refer
 * to that agent.
 */
const contexts = new WeakMap<EditorAgent, TextEditorContext>()

/** The text editor context of a Markdown editor; always the same one for the same agent. */
export function textEditorContextFromAgent(agent: EditorAgent): TextEditorContext {
  let context = contexts.get(agent)
  if (!context) {
    context = createContext(agent)
    contexts.set(agent, context)
  }
  return context
}
