import type {TextEditorContext} from "../../packages/plugin-core"
import type {FileNode} from "../stores"

/** What the editor pane gives to whatever shows documents of one kind. */
export interface DocumentViewProps {
  /** The active file, while it is of that kind. */
  file?: FileNode
}

/** What the pane and the window ask of it. */
export interface DocumentView {
  /** The document as the assistant and plugins see it; nothing while it can't be edited by them. */
  getContextAPI?(): TextEditorContext | undefined
  /** What scrolls the document. */
  getScrollElement?(): HTMLElement | undefined
  openSearch?(): void
  /** Saves the document, with everything that was typed. */
  flush?(): Promise<void>
}

/** The place for a view's own buttons: teleport them there while the view has a file. */
export const viewControls = "#view-controls"
