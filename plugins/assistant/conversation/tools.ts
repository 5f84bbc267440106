import {errorMessage} from "../../../packages/core"
import {getWorkspaceAgentAPI} from "../../../packages/plugin-core"
import {askBackend} from "../host"
import type {Access, ToolCall} from "./messages"

/** Set by the conversation, never by what a model sends. */
export interface ToolScope {
  permission: "read-only" | "workspace-write"
  workspaceRoot: string
}

interface ListedTool {
  name: string
  description: string
  parameters: Record<string, unknown>
}

/** The folder of notes that the window shows. */
export function workspaceRoot(): string {
  try {
    return getWorkspaceAgentAPI<{getContext(): {rootPath: string | null}}>().getContext().rootPath ?? ""
  } catch {
    return ""
  }
}

/** Rejects as soon as the signal says so, whatever becomes of the work. */
const unlessAborted = <Result>(work: Promise<Result>, signal: AbortSignal) =>
  new Promise<Result>((resolve, reject) => {
    const leave = () => reject(signal.reason)
    if (signal.aborted) leave()
    signal.addEventListener("abort", leave)
    work.then(resolve, reject).finally(() => signal.removeEventListener("abort", leave))
  })

/** The window's tools in the form in which models take them. */
export async function listTools(scope: ToolScope, signal: AbortSignal) {
  const {tools} = await unlessAborted(askBackend<{tools: ListedTool[]}>("tools", scope), signal)
  return tools.map(({name, description, parameters}) => ({
    type: "function",
    function: {name, description, parameters},
  }))
}

/** Calls a tool and answers its result as a text for the model. A failure is a result too. */
export async function callTool(call: ToolCall, scope: ToolScope, requestId: string, signal: AbortSignal) {
  signal.throwIfAborted()
  try {
    const args: unknown = JSON.parse(call.arguments || "{}")
    const request = {...scope, requestId, version: 1, name: call.name, arguments: args}
    const result = await unlessAborted(askBackend("callTool", request), signal)
    return {result: JSON.stringify(result ?? null), isFailed: false}
  } catch (error) {
    signal.throwIfAborted()
    return {result: errorMessage(error), isFailed: true}
  }
}

/** Told to the model before the conversation. */
export const instructions = (access: Access, locale: string) =>
  [
    "You help the user of Folivant, a Markdown editor, with their notes.",
    locale.startsWith("zh") ? "Answer in Chinese unless asked otherwise." : "",
    access === "chat" ? "" : "Use the tools to read what you need; call folivant_workspace first.",
    access === "propose"
      ? "To change a note, propose edits with folivant_review_changes. The user accepts or rejects them in the note: never say that they were applied."
      : "",
  ]
    .filter(Boolean)
    .join(" ")
