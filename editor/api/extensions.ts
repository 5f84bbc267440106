import {defaultKeymap, history, historyField, historyKeymap, redo} from "@codemirror/commands"
import {bracketMatching} from "@codemirror/language"
import type {Extension} from "@codemirror/state"
import {drawSelection, dropCursor, EditorView, keymap} from "@codemirror/view"
import {pasteExtension} from "../commands/clipboard/paste"
import {draftFenceField} from "../commands/shared/draft-fence"
import {frontMatterAutoClose} from "../commands/shared/front-matter-closing"
import {frontMatterTypingField} from "../commands/shared/front-matter-typing"
import {hardBreakHistory, hardBreaksField} from "../commands/shared/hard-breaks"
import {visualEditingExtension} from "../commands/visual-editing"
import {lineSeparatorHistory, type RawText, rawTextField} from "../markdown/raw-text"
import {
  currentBlockHighlight,
  keepFocusInView,
  ruleEditing,
  virtualTail,
  visualLineMoveOriginTracking,
  visualModeExtension,
} from "../visual"
import "../visual/styles/index.css"
import type {EditorHost} from "./host"
import type {EditorSnapshot} from "./snapshot"

export interface ExtensionContext {
  host: EditorHost
  /** Whether this is the small editor in the empty line below the last block. */
  isTail: boolean
  /** The slot of everything that depends on mode, theme and preferences. */
  configuration: Extension
  /** What the editor object itself wants to hear of the view. */
  listeners: Extension
}

/** All extensions of an editor state. Among equals, the earlier one gets a key or an event first. */
export function editorExtensions(
  {host, isTail, configuration, listeners}: ExtensionContext,
  text: RawText,
  snapshot?: EditorSnapshot,
): Extension {
  return [
    rawTextField.init(() => text),
    history(),
    lineSeparatorHistory,
    draftFenceField,
    frontMatterTypingField,
    snapshot
      ? [hardBreaksField.init(() => snapshot.state.hardBreaks), historyField.init(() => snapshot.history)]
      : hardBreaksField,
    hardBreakHistory,
    configuration,
    keymap.of([
      {key: "Mod-y", run: redo},
      {key: "Shift-Mod-z", run: redo},
      ...historyKeymap,
      ...defaultKeymap,
    ]),
    isTail ? [] : virtualTail(host),
    visualLineMoveOriginTracking,
    ruleEditing(host),
    visualEditingExtension(host),
    keepFocusInView(host),
    drawSelection(),
    dropCursor(),
    EditorView.lineWrapping,
    bracketMatching(),
    visualModeExtension(host),
    currentBlockHighlight(host),
    frontMatterAutoClose(host),
    pasteExtension(host),
    listeners,
  ]
}
