/** The diagnostic log, which the host keeps. */
import {notice, request} from "../channel"

export type LogLevel = "debug" | "info" | "warn" | "error"

/** Flat values under the keys that the log keeps; all others are left out. */
export type LogDetails = Record<string, unknown>

export interface LogRecord {
  level: LogLevel
  /** Letters, digits, "_", "." and "-". */
  event: string
  details?: LogDetails
}

export const record = notice<[record: LogRecord]>("logging/record")
export const openDirectory = request<[], void>("logging/openDirectory")
/** Answers false when the user cancelled. */
export const exportLogs = request<[], boolean>("logging/exportLogs")
