import type {EditingMode} from "../../stores"

/** What the welcome screen hands over when the user starts. */
export interface WelcomeChoices {
  /** Joining the usage statistics: free, off until ticked. */
  usage: boolean
  agreementsAccepted: boolean
  notesDirectory: string
  editingMode: EditingMode
  themeId: string
}
