import {
  autocompletion,
  type CompletionContext,
  closeBrackets,
  closeBracketsKeymap,
  completeAnyWord,
  completionKeymap,
} from "@codemirror/autocomplete"
import {historyField, historyKeymap} from "@codemirror/commands"
import {
  bracketMatching,
  defaultHighlightStyle,
  foldGutter,
  foldKeymap,
  indentOnInput,
  indentUnit,
  syntaxHighlighting,
} from "@codemirror/language"
import {EditorState, type Extension, type Text} from "@codemirror/state"
import {
  crosshairCursor,
  dropCursor,
  EditorView,
  highlightActiveLine,
  highlightActiveLineGutter,
  highlightSpecialChars,
  keymap,
  lineNumbers,
  rectangularSelection,
} from "@codemirror/view"
import {frameworkKeys, tabStaysInText} from "../../commands"
import {drawnSelection} from "../../drawn-selection"
import {codeTokenHighlightStyle, indentationOf} from "../../syntax/languages"
import {type RawText, rawTextField} from "../../syntax/raw-text"
import {undoHistory} from "../../undo-history"
import {foundPlace, quickDrag, wordPress} from "../../visual"
import {braceGuides} from "./brace-guides"
import {foldByIndentation} from "./fold-by-indentation"
import {typingAids} from "./typing-aids"

const fold = (isOpen: boolean) => {
  const marker = document.createElement("span")
  marker.className = "qz-code-fold"
  marker.dataset.open = String(isOpen)
  return marker
}

/** Longer texts, in characters, would be read through for each word. */
const MAX_WORD_SOURCE = 512 * 1024

const completeWord = (context: CompletionContext) =>
  context.state.doc.length > MAX_WORD_SOURCE ? null : completeAnyWord(context)

/** What helps to write code, whatever its language. */
const editingAids = (doc: Text): Extension => [
  lineNumbers(),
  foldGutter({markerDOM: fold}),
  foldByIndentation,
  highlightActiveLineGutter(),
  highlightActiveLine(),
  highlightSpecialChars(),
  drawnSelection(),
  dropCursor(),
  EditorState.allowMultipleSelections.of(true),
  rectangularSelection(),
  crosshairCursor(),
  indentUnit.of(indentationOf(doc)),
  indentOnInput(),
  bracketMatching(),
  closeBrackets(),
  // Most words bring a list: Enter is a line break till the user has gone to an entry, as in the code of a note.
  autocompletion({selectOnOpen: false, interactionDelay: 0}),
  EditorState.languageData.of(() => [{autocomplete: completeWord}]),
  syntaxHighlighting(defaultHighlightStyle, {fallback: true}),
  braceGuides,
  tabStaysInText,
  wordPress,
  quickDrag,
  keymap.of([...closeBracketsKeymap, ...completionKeymap, ...foldKeymap, ...historyKeymap, ...frameworkKeys]),
]

/** The text with its undo history, and all that doesn't change while it shows. */
export const codeText = (text: RawText, edits?: unknown): Extension => [
  rawTextField.init(() => text),
  undoHistory,
  edits === undefined ? [] : historyField.init(() => edits),
  foundPlace,
  editingAids(text.doc),
]

const createTheme = (isDark: boolean) =>
  EditorView.theme(
    {
      "&": {
        height: "100%",
        color: "var(--app-font-color,inherit)",
        backgroundColor: "transparent",
        colorScheme: isDark ? "dark" : "light",
      },
      "&.cm-focused": {outline: "none"},
      ".cm-scroller": {
        fontFamily: "var(--qz-code-font,Consolas,monospace)",
        fontSize: "13.5px",
        lineHeight: "1.6",
        overflow: "auto",
      },
      // Long lines go on below it.
      ".cm-gutters": {
        background: "var(--qz-document-background,var(--app-middle-editor-area-bg,transparent))",
        border: "none",
        color: isDark ? "#8b949e" : "#8c959f",
      },
      ".cm-activeLine": {backgroundColor: isDark ? "#ffffff08" : "#00000004"},
      ".cm-activeLineGutter": {backgroundColor: "transparent", color: "var(--app-font-color,inherit)"},
      // Also while the find bar has the keyboard.
      ".cm-selectionBackground, &.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground": {
        backgroundColor: "color-mix(in srgb,var(--app-primary-color,#0969da) 32%,transparent)",
      },
      ".cm-foldPlaceholder": {
        margin: "0 2px",
        padding: "0 4px",
        border: "none",
        borderRadius: "4px",
        backgroundColor: "color-mix(in srgb,currentColor 14%,transparent)",
        color: "inherit",
      },
      ".cm-cursor, .cm-dropCursor": {borderLeftColor: "currentColor"},
    },
    {dark: isDark},
  )

/** Made once: new rules for each editor would have the browser style the whole window again. */
const themes = {light: createTheme(false), dark: createTheme(true)}

interface CodeLook {
  isReadOnly: boolean
  isDark: boolean
  language: string
  fileName: string
}

/** What changes with the theme, the language and who may write. */
export function codeConfiguration({isReadOnly, isDark, language, fileName}: CodeLook): Extension {
  const look = isDark ? "dark" : "light"
  return [
    EditorState.readOnly.of(isReadOnly),
    EditorView.editable.of(!isReadOnly),
    EditorView.editorAttributes.of({
      class: `qz-code-editor qz-${look}`,
      "data-qz-editor": "code",
      "data-code-language": language,
    }),
    EditorView.contentAttributes.of({
      spellcheck: "false",
      "aria-label": fileName || "Code editor",
      // Who may not write can still go through the text and copy.
      ...(isReadOnly && {tabindex: "0", "aria-readonly": "true"}),
    }),
    syntaxHighlighting(codeTokenHighlightStyle),
    themes[look],
    typingAids(language),
  ]
}
