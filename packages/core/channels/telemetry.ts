/** Usage statistics, sent only with the user's consent. */
import {request} from "../channel"

export interface TelemetryPreferences {
  usage: boolean
  device: boolean
  /** Whether there is an address to report to. */
  available: boolean
  endpoint: string
}

export const getPreferences = request<[], TelemetryPreferences>("telemetry/getPreferences")
export const setPreferences = request<[choice: {usage: boolean; device: boolean}], TelemetryPreferences>(
  "telemetry/setPreferences",
)
/** Switches statistics off and empties what waits to be sent. */
export const deleteReports = request<[], {deleted: true}>("telemetry/deleteReports")
export const testSend = request<[], {accepted: true; eventId: string; status: number}>("telemetry/testSend")
/** Counts an operation. */
export const track = request<[event: string], void>("telemetry/track")
/** The theme in use. */
export const context = request<[theme: string], void>("telemetry/context")
/** The stack of an error in a window. */
export const diagnostic = request<[stack: string], void>("telemetry/diagnostic")
