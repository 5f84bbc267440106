/** How an operation on the workspace or on a state file ended. */
export const WorkspaceResult = {
  SUCCESS: 0,
  /** No workspace folder is set or recorded. */
  NO_WORK_DIR: 1,
  ERR_WIN_INFO_PATH: 2,
  /** The given folder path was blank. */
  EMPTY_WORK_DIR: 3,
  /** Reading the folder failed; the message is in `loadError`. */
  FILE_SYSTEM_ERROR: 4,
  /** The caller moved on before it was done. */
  CANCELLED: 5,
} as const

export type WorkspaceResult = (typeof WorkspaceResult)[keyof typeof WorkspaceResult]
