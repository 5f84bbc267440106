import {shallowReactive} from "vue"
import type {OpenDocument} from "../../services"
import type {EditingMode} from "../../stores"
import type {DocumentSessionCache} from "./document-sessions"

/** What the Markdown view shows. */
export const createViewState = () =>
  shallowReactive({
    document: undefined as OpenDocument | undefined,
    mode: "wysiwyg" as EditingMode,
    /** Too large for the visual editor. */
    isLarge: false,
    isLoading: false,
    /** An operation holds the document; nothing may be typed. */
    isPreparing: false,
    loadError: "",
    /** The document's file has gone, and the user has not looked at the text since. */
    isMissing: false,
  })

/** What the parts of the Markdown view share. */
export interface ViewContext {
  readonly state: ReturnType<typeof createViewState>
  readonly documents: DocumentSessionCache
  /** Moves on with every load; work begun under an older number is dropped. */
  generation: number
  isUnmounted: boolean
  /** Puts the document into the editor of the present mode. */
  showDocument(document: OpenDocument): void
  /** Tells the user of a failure; after "try again" the retry runs. */
  report(error: unknown, retry?: () => unknown): Promise<void>
}
