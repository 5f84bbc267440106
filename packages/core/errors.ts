/**
 * Errors are told apart by their codes, which cross the bridge between host and page. Their classes don't, and
 * their messages are for people.
 */
export type ErrorCode =
  /** Nothing is at the path. */
  | "ENOENT"
  /** The drive is not there. */
  | "ENODEV"
  /** The drive can't do that. */
  | "EINVAL"
  | "ENOTSUP"
  /** The two places lie on different drives. */
  | "EXDEV"
  /** A drive reports an error, or answers other bytes than those that were written. */
  | "EIO"
  /** A part of the path is no folder. */
  | "ENOTDIR"
  /** A folder, pipe, socket or device is at the path, where only a file will do. */
  | "ENOTFILE"
  /** The system's word for opening a socket. */
  | "ENXIO"
  /** Something is at the path already. */
  | "EEXIST"
  /** The system forbids it. */
  | "EACCES"
  | "EPERM"
  /** The desktop has no trash that takes it. */
  | "ENOTRASH"
  /** Deleted here, while the operation waited. */
  | "EDELETED"
  /** The file holds another text than the one to be replaced. */
  | "ECONFLICT"
  /** The file holds bytes that are no text in UTF-8. */
  | "EENCODING"
  /** Whether the text has reached the disk can't be told. */
  | "EUNCERTAIN"
  /** An open document: only the documents service may change its file. */
  | "DOCUMENT_MANAGED"
  /** The user declined. */
  | "CANCELLED"
  /** Another operation came in between. */
  | "OVERTAKEN"
  /** A search has found it in an older text. */
  | "SEARCH_RESULT_STALE"
  /** The host doesn't know the request. */
  | "NO_HANDLER"
  /** No address is configured for the service. */
  | "NOT_CONFIGURED"
  /** A server can't be reached, refuses, or breaks off. */
  | "NETWORK_FAILED"
  /** A plugin's package is damaged, incomplete, or no package at all. */
  | "PACKAGE_INVALID"
  | "PACKAGE_IN_FOLDER"
  | "PACKAGE_TOO_LARGE"
  /** The plugin needs another version of the application. */
  | "PACKAGE_INCOMPATIBLE"

export const codedError = (code: ErrorCode, error: string | Error) =>
  Object.assign(typeof error === "string" ? new Error(error) : error, {code})

/** The code of a failure, or of the one that caused it. */
export function errorCode(error: unknown): unknown {
  const {code, cause} = (error ?? {}) as {code?: unknown; cause?: unknown}
  return code ?? (cause === undefined ? undefined : errorCode(cause))
}

export const hasCode = (error: unknown, ...codes: ErrorCode[]) =>
  codes.includes(errorCode(error) as ErrorCode)

/** Whether a failure says that nothing is at the path. */
export const isMissing = (error: unknown) => hasCode(error, "ENOENT", "ENOTDIR")

/** For `catch`: answers nothing where nothing is at the path, and passes on every other failure. */
export const unlessMissing = (error: unknown): undefined => {
  if (!isMissing(error)) throw error
}

/** What to show of anything that was thrown. */
export const errorMessage = (error: unknown) => (error instanceof Error ? error.message : String(error))

export const toError = (error: unknown) => (error instanceof Error ? error : new Error(String(error)))
