import {reactive} from "vue"
import type {EditingMode} from "../../stores"

/** The text on disk beside the unsaved one, as the user sees them. */
export interface Comparison {
  path: string
  disk: string
  current: string
  /** One of them changed after it was shown. */
  isStale: boolean
}

/** What the editor pane shows. */
export function createPaneState() {
  return reactive({
    /** The Markdown document bound to the pane; empty for none. */
    sessionPath: "",
    /** Its text, as the document's session holds it. */
    text: "",
    mode: "wysiwyg" as EditingMode,
    /** Too large for the visual editor. */
    isLarge: false,
    isLoading: false,
    /** An operation holds the document; nothing may be typed. */
    isPreparing: false,
    loadError: "",
    /** The load error says that the file is gone; it ends when the file is back. */
    isMissing: false,
    isReadOnly: false,
    inConflict: false,
    comparison: undefined as Comparison | undefined,
    failedPaths: new Set<string>(),
    dirtyPaths: new Set<string>(),
  })
}

export type PaneState = ReturnType<typeof createPaneState>
