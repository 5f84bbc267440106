import {EditorView} from "@codemirror/view"
import {draftFence, isComposing, sourceRangeOf, visualModeFacet} from "../syntax"
import {writeMarkdownClipboard} from "./clipboard/copy"
import {textDrags} from "./clipboard/text-drags"
import {composedPhrases} from "./composed-phrase"
import {autoCloseFencesPlugin} from "./fences/auto-close"
import {autoCloseFence} from "./fences/closing"
import {inputFilters} from "./filters"
import {followUpChanges} from "./follow-up"
import {capsLockKeys} from "./keys/caps-lock"
import {editingKeymap} from "./keys/editing-keys"
import {movingKeymap} from "./keys/moving-keys"
import {tabStaysInText} from "./tab-key"
import {typeText} from "./type-text"
import {typingOverBlocks} from "./typing-over-blocks"

/** Leaving the editor ends the typing of a fence. */
function closeDraftFence(view: EditorView) {
  const {state} = view
  const draft = draftFence(state)
  if (draft && state.facet(visualModeFacet) && !sourceRangeOf(state) && !isComposing(state))
    autoCloseFence(view, draft.from, true)
}

/**
 * Makes typing in the visual mode behave as in a word processor while the text stays Markdown.
 * Installed in every mode: its rules look at the mode themselves.
 */
export const visualEditingExtension = [
  followUpChanges,
  inputFilters,
  composedPhrases,
  autoCloseFencesPlugin,
  EditorView.domEventHandlers({
    beforeinput: (event, view) => view.state.facet(visualModeFacet) && typeText(event, view),
    blur: (_event, view) => closeDraftFence(view),
    copy: (event, view) => view.state.facet(visualModeFacet) && writeMarkdownClipboard(event, view),
    cut: (event, view) => view.state.facet(visualModeFacet) && writeMarkdownClipboard(event, view, true),
  }),
  textDrags(),
  tabStaysInText,
  typingOverBlocks,
  capsLockKeys,
  movingKeymap,
  editingKeymap,
]
