type HostToolErrorCode =
  | "INVALID_REQUEST"
  | "UNKNOWN_TOOL"
  | "PERMISSION_DENIED"
  | "WORKSPACE_CHANGED"
  | "INVALID_ARGUMENTS"
  | "RESULT_TOO_LARGE"
  | "UNKNOWN_DOCUMENT"
  | "DOCUMENT_CHANGED"
  | "EDITOR_UNAVAILABLE"
  | "UNSUPPORTED_CAPABILITY"
  | "REVISION_CONFLICT"

/** A failure that a model reads, which begins with a code that it can act on. */
export class HostToolError extends Error {
  constructor(
    readonly code: HostToolErrorCode,
    text: string,
  ) {
    super(`${code}: ${text}`)
  }
}
