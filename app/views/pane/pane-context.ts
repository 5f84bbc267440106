import type {Ref} from "vue"
import type {DocumentSessionCache} from "./document-sessions"
import type {PaneState} from "./pane-state"

/** What the parts of the editor pane share. */
export interface PaneContext {
  readonly state: PaneState
  readonly sessions: DocumentSessionCache
  /** Where the visual editors live. */
  readonly container: Readonly<Ref<HTMLElement | null>>
  readonly sourceHost: Readonly<Ref<HTMLElement | null>>
  /** Moves on with every load; work begun under an older number is dropped. */
  generation: number
  isUnmounted: boolean
  /** Tells the user of a failure; after "try again" the retry runs. */
  report(error: unknown, retry?: () => unknown): Promise<void>
  reload(path: string): void
}
