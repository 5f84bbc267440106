import {EditorView} from "@codemirror/view"
import type {EditorHost} from "../api/host"
import {writeMarkdownClipboard} from "./clipboard/copy"
import {autoCloseFencesPlugin} from "./fences/auto-close"
import {autoCloseFence} from "./fences/closing"
import {inputFilters} from "./filters"
import {finishFenceComposition} from "./filters/empty-fence"
import {followUpChanges} from "./follow-up"
import {visualKeymap} from "./keys/visual-keymap"
import {draftFence} from "./shared"

/** Leaving the editor ends the typing of a fence. */
function closeDraftFence(host: EditorHost, view: EditorView) {
  const draft = draftFence(view.state)
  if (draft && host.mode === "visual" && !host.sourceRange && !host.composing)
    autoCloseFence(view, draft.from, true)
}

/**
 * Makes typing in the visual mode behave as in a word processor while the text stays Markdown.
 * Installed in every mode: its rules read the host's mode at every key.
 */
export const visualEditingExtension = (host: EditorHost) => [
  followUpChanges,
  inputFilters(host),
  autoCloseFencesPlugin(host),
  EditorView.domEventHandlers({
    blur: (_event, view) => closeDraftFence(host, view),
    compositionend: finishFenceComposition,
    copy: (event, view) => host.mode === "visual" && writeMarkdownClipboard(event, view),
    cut: (event, view) => host.mode === "visual" && writeMarkdownClipboard(event, view, true),
  }),
  visualKeymap(host),
]
