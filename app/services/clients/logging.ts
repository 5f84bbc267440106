import * as logging from "../../../packages/core/channels/logging"
import {getBridge, requester, tell} from "../bridge"

export const loggingApi = {
  /** Sends a record to the diagnostic log. Logging never fails its caller. */
  record(level: logging.LogLevel, event: string, details: logging.LogDetails = {}) {
    try {
      tell(getBridge(), logging.record, {level, event, details})
    } catch {
      // No bridge, or it is closing.
    }
  },
  openDirectory: requester(logging.openDirectory),
  export: requester(logging.exportLogs),
}
