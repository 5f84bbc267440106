/** What a page can't ask a diagram server itself: it may not read the answers of others. */
import {request} from "../channel"

/** "invalid": the source is wrong. "unavailable": no server has judged it. */
export interface DiagramValidation {
  status: "valid" | "invalid" | "unavailable"
  /** Whether the server's address is wrong, or nothing answered there. */
  reason?: "service" | "network"
  diagnostics: string[]
}

export const validatePlantUml = request<[source: string, serverUrl: string], DiagramValidation>(
  "plantuml/validate",
)
