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

export const fileAssociationStatus = request<[], FileAssociationStatus>("fileAssociations/status")
export const setFileAssociation = request<[extensions: string[], enabled: boolean], FileAssociationStatus>(
  "fileAssociations/set",
)
export const openFileAssociationSettings = request<[], void>("fileAssociations/openSettings")
