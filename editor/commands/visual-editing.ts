import {EditorView} from "@codemirror/view"
import type {EditorContext} from "../context"
import {draftFence} from "../syntax"
import {writeMarkdownClipboard} from "./clipboard/copy"
import {autoCloseFencesPlugin} from "./fences/auto-close"
import {autoCloseFence} from "./fences/closing"
import {inputFilters} from "./filters"
import {finishFenceComposition} from "./filters/empty-fence"
import {followUpChanges} from "./follow-up"
import {visualKeymap} from "./keys/visual-keymap"

/** Leaving the editor ends the typing of a fence. */
function closeDraftFence(editor: EditorContext, view: EditorView) {
  const draft = draftFence(view.state)
  if (draft && editor.mode === "visual" && !editor.sourceRange && !editor.composing)
    autoCloseFence(view, draft.from, true)
}

/**
 * Makes typing in the visual mode behave as in a word processor while the text stays Markdown.
 * Installed in every mode: its rules read the editor's mode at every key.
 */
export const visualEditingExtension = (editor: EditorContext) => [
  followUpChanges,
  inputFilters(editor),
  autoCloseFencesPlugin(editor),
  EditorView.domEventHandlers({
    blur: (_event, view) => closeDraftFence(editor, view),
    compositionend: finishFenceComposition,
    copy: (event, view) => editor.mode === "visual" && writeMarkdownClipboard(event, view),
    cut: (event, view) => editor.mode === "visual" && writeMarkdownClipboard(event, view, true),
  }),
  visualKeymap(editor),
]
