/** Whether the desktop opens Markdown files with this application. */
import {request} from "../channel"

export interface FileAssociationStatus {
  supported: boolean
  enabled: boolean
  /** False where only the system can change it. */
  configurable: boolean
  extensions: string[]
  /** Why it cannot be changed here. */
  detail?: string
}

export const fileAssociationChannels = {
  status: request<[], FileAssociationStatus>("file-associations/status"),
  set: request<[extensions: string[], enabled: boolean], FileAssociationStatus>("file-associations/set"),
  openSettings: request<[], void>("file-associations/open-settings"),
}
