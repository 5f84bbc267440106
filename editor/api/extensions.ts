import {historyField, historyKeymap, redo} from "@codemirror/commands"
import {bracketMatching} from "@codemirror/language"
import type {Extension} from "@codemirror/state"
import {dropCursor, EditorView, keymap} from "@codemirror/view"
import {completions} from "../code/completions"
import {codePopover, nestedCodeLanguages} from "../code/tools"
import {
  fileDrops,
  frontMatterAutoClose,
  linkClicks,
  middleButtonPaste,
  pasteExtension,
  ruleEditing,
  tableEditing,
  tailFiles,
  visualEditingExtension,
} from "../commands"
import {drawnSelection} from "../drawn-selection"
import {
  contextMenu,
  emptyLinePlaceholder,
  mathTooltip,
  selectionToolbar,
  slashCommandPlugin,
  tableTools,
} from "../menus"
import {
  composingField,
  draftFenceField,
  draggingField,
  frontMatterTypingField,
  hardBreakHistory,
  hardBreaksField,
  sourceRangeField,
} from "../syntax"
import {type RawText, rawTextField} from "../syntax/raw-text"
import {undoHistory} from "../undo-history"
import {
  blockHandles,
  currentBlockHighlight,
  foundPlace,
  keepFocusInView,
  virtualTail,
  visualLineMoveOriginTracking,
  visualModeExtension,
} from "../visual"
import "../visual/styles/index.css"
import "../menus/styles/index.css"
import type {EditorContext} from "../context"
import type {EditorSnapshot} from "./snapshot"

interface ExtensionContext {
  editor: EditorContext
  /** Whether this is the small editor in the empty line below the last block. */
  isTail: boolean
  /** Whether it stands in another one. */
  isNested: boolean
  /** The slot of everything that depends on mode, theme and preferences. */
  configuration: Extension
  /** What the editor object itself wants to hear of the view. */
  listeners: Extension
}

/** All extensions of an editor state. Among equals, the earlier one gets a key or an event first. */
export function editorExtensions(
  {editor, isTail, isNested, configuration, listeners}: ExtensionContext,
  text: RawText,
  snapshot?: EditorSnapshot,
): Extension {
  return [
    rawTextField.init(() => text),
    undoHistory,
    draftFenceField,
    frontMatterTypingField,
    snapshot
      ? [hardBreaksField.init(() => snapshot.state.hardBreaks), historyField.init(() => snapshot.history)]
      : hardBreaksField,
    hardBreakHistory,
    sourceRangeField,
    foundPlace,
    composingField,
    draggingField,
    configuration,
    keymap.of([{key: "Mod-y", run: redo}, {key: "Shift-Mod-z", run: redo}, ...historyKeymap]),
    isTail ? [] : virtualTail(editor, tailFiles(editor)),
    isNested ? [] : blockHandles(editor),
    visualLineMoveOriginTracking,
    ruleEditing,
    nestedCodeLanguages,
    visualEditingExtension,
    keepFocusInView,
    drawnSelection(),
    dropCursor(),
    EditorView.lineWrapping,
    bracketMatching(),
    visualModeExtension(editor),
    linkClicks(editor),
    completions(editor),
    isTail ? [] : codePopover(editor),
    emptyLinePlaceholder(isTail),
    isTail ? [] : slashCommandPlugin(editor),
    contextMenu(editor),
    isTail ? [] : [selectionToolbar(editor), mathTooltip(editor)],
    currentBlockHighlight(editor),
    frontMatterAutoClose(editor),
    tableEditing,
    tableTools,
    pasteExtension(editor),
    fileDrops(editor),
    middleButtonPaste,
    listeners,
  ]
}
