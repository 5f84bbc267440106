import type {QzEditor} from "../../../editor/api"
import type {HostToolRequest} from "../../../packages/core/channels/host-tools"
import type {AgentDocumentInfo, TextEditorContext} from "../../../packages/plugin-core"
import type {WorkspaceAgentAPI} from "../workspace/workspace-agent-api"
import {type ParameterSchema, strictObjectSchema, stringSchema} from "./schema"
import {HostToolError} from "./tool-error"

export type ToolArguments = Record<string, unknown>

/** What the tools work on. Each member fails with plain words when there is none. */
export interface HostToolAdapters {
  workspace(): WorkspaceAgentAPI
  /** The Markdown page that is being edited. */
  editor(): QzEditor
  /** Whatever text is being edited. */
  textEditor(): TextEditorContext
  /** Brings the documents to the front. */
  revealDocument(): void
  /** Opens a document and waits until it can be worked on. */
  openDocument(fileId: string, signal: AbortSignal): Promise<{fileId: string; editor: AgentDocumentInfo}>
  /** Resolves when the user isn't in the middle of a word. */
  untilUserPauses(signal: AbortSignal): Promise<void>
}

export interface ToolContext {
  request: HostToolRequest
  signal: AbortSignal
  adapters: HostToolAdapters
}

/** Something that an assistant can do in a window. */
export interface HostTool {
  name: string
  /** For the model. */
  description: string
  /** "navigate" moves what the user sees and changes no text; "write" proposes edits. */
  effect: "read" | "navigate" | "write"
  parameters: ParameterSchema
  execute(args: ToolArguments, context: ToolContext): unknown
  /** It can be called but isn't offered. */
  hidden?: boolean
}

export const documentIdSchema = stringSchema(4096)

interface EditorToolOptions {
  properties?: Record<string, ParameterSchema>
  required?: string[]
  effect?: HostTool["effect"]
}

/** A tool that works on the active document, which the caller names, so that it never hits another one. */
export const defineEditorTool = (
  name: string,
  description: string,
  {properties = {}, required = [], effect = "read"}: EditorToolOptions,
  execute: HostTool["execute"],
): HostTool => ({
  name: `folivant_${name}`,
  description,
  effect,
  parameters: strictObjectSchema({documentId: documentIdSchema, ...properties}, ["documentId", ...required]),
  execute,
})

/** The text editor in front, which must show the document if one is named. */
export function requireTextEditor({signal, adapters}: ToolContext, documentId?: unknown): TextEditorContext {
  signal.throwIfAborted()
  const editor = adapters.textEditor()
  if (documentId !== undefined && editor.getDocumentInfo().documentId !== documentId)
    throw new HostToolError(
      "DOCUMENT_CHANGED",
      "The target text document is no longer active. Read workspace context again.",
    )
  return editor
}

/** The Markdown page in front, which must show the document that the arguments name. */
export function requireMarkdownAgent({documentId}: ToolArguments, {signal, adapters}: ToolContext): QzEditor {
  signal.throwIfAborted()
  const agent = adapters.editor()
  if (agent.documentId !== documentId)
    throw new HostToolError(
      "DOCUMENT_CHANGED",
      "The target document is no longer active. Read workspace context again.",
    )
  return agent
}
