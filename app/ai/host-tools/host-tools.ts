/*
 * Turns an assistant's request into a list of tools or the result of one. A call passes its checks
 * in a fixed order: form of the request, tool name, permission, workspace, arguments, and the
 * active document's place if one is named. Only then does the tool run, and its result is measured
 * before it goes back. Tools are looked up in a registry that is built once for each handler.
 */
import {isRecord, pathKey} from "../../../packages/core"
import type {HostToolRequest} from "../../../packages/core/channels/host-tools"
import {changeTools} from "./change-tools"
import {documentTools, guidanceTools} from "./document-tools"
import {validateToolArguments} from "./schema"
import type {HostTool, HostToolAdapters} from "./tool"
import {HostToolError} from "./tool-error"
import {workspaceTools} from "./workspace-tools"

export const hostToolDefinitions = [...workspaceTools, ...documentTools, ...changeTools, ...guidanceTools]

/**
 * A Map finds only what was registered, so a name like "toString" is unknown. It also keeps the
 * order of the definitions, which becomes the order of the list.
 */
export function createToolRegistry(definitions: HostTool[]): Map<string, HostTool> {
  const registry = new Map<string, HostTool>()
  for (const tool of definitions) {
    if (!/^folivant_[a-z_]+$/.test(tool.name) || registry.has(tool.name))
      throw new Error(`Invalid or duplicate tool: ${tool.name}`)
    registry.set(tool.name, tool)
  }
  return registry
}

const permissions = ["read-only", "workspace-write", "danger-full-access"]

function assertRequest({version, windowId, scope}: HostToolRequest) {
  // The chain stops at the first failure, so scope is known to be a record before its fields are
  // read.
  const isValid =
    version === 1 &&
    Number.isSafeInteger(windowId) &&
    isRecord(scope) &&
    permissions.includes(scope.permission) &&
    typeof scope.workspaceRoot === "string"
  if (!isValid) throw new HostToolError("INVALID_REQUEST", "Unsupported host tool request")
}

/** Answers the requests of assistants for the tools of this window, within what the user has allowed them. */
export function createHostToolHandler(adapters: HostToolAdapters) {
  // An invalid or repeated name throws here, before the first request is answered.
  const registry = createToolRegistry(hostToolDefinitions)

  function list({windowId, scope}: HostToolRequest) {
    // Hidden tools are left out of the list but can still be called by name.
    const offered = [...registry.values()].filter(
      ({hidden, effect}) => !hidden && (effect !== "write" || scope.permission !== "read-only"),
    )
    const tools = offered.map(({name, description, effect, parameters}) => ({
      name,
      description,
      effect,
      parameters,
    }))
    return {version: 1, windowId, tools}
  }

  function assertWorkspace({scope}: HostToolRequest) {
    const root = adapters.workspace().getContext().rootPath
    // Both paths go through pathKey, so "/notes/" and "/notes" match. A window without a workspace
    // matches no session.
    if (!root || pathKey(root) !== pathKey(scope.workspaceRoot))
      throw new HostToolError(
        "WORKSPACE_CHANGED",
        "Select this Folivant workspace in the AI session before calling its tools.",
      )
  }

  return async (request: HostToolRequest, signal: AbortSignal): Promise<unknown> => {
    signal.throwIfAborted()
    assertRequest(request)
    const {operation, call, scope} = request
    if (operation === "list") return list(request)
    if (operation !== "call" || call?.version !== 1)
      throw new HostToolError("INVALID_REQUEST", "Expected a version 1 tool call")
    const tool = registry.get(call.name)
    if (!tool) throw new HostToolError("UNKNOWN_TOOL", "Unknown Folivant tool")
    // Checked again although the list leaves such tools out, since a caller can name a tool it was
    // not offered.
    if (tool.effect === "write" && scope.permission === "read-only")
      throw new HostToolError("PERMISSION_DENIED", "This AI session is read-only")
    // A session learns from this one which workspace the window has.
    if (tool.name !== "folivant_workspace") assertWorkspace(request)
    const args: unknown = call.arguments
    if (!isRecord(args)) throw new HostToolError("INVALID_ARGUMENTS", "Expected an arguments object")
    // Measured before the schema check, so oversized arguments are not walked through first.
    if (JSON.stringify(args).length > 1_048_576)
      throw new HostToolError("INVALID_ARGUMENTS", "Tool arguments exceed 1 MiB")
    validateToolArguments(tool.parameters, args, "arguments")
    // What works on the document in front names it.
    if (Object.hasOwn(args, "documentId")) await adapters.workspace().assertActiveInside()
    // The tool gets the whole request too, as some answers depend on the session's permission.
    const result = await tool.execute(args, {request, signal, adapters})
    // If the request was cancelled while the tool ran, its result is dropped; what the tool did is
    // not undone.
    signal.throwIfAborted()
    // JSON.stringify gives undefined for an undefined result, which then counts as length 0.
    if ((JSON.stringify(result)?.length ?? 0) > 2_097_152)
      throw new HostToolError("RESULT_TOO_LARGE", "Read a smaller block range or page.")
    return result
  }
}
