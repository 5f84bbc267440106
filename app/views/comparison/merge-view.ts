/*
 * Builds the view that shows two texts side by side without letting anyone edit them. Both sides
 * get the same set of extensions, and the differences come from the same comparison as the blocks
 * that can be taken back, so marks and blocks agree.
 */
import {MergeView} from "@codemirror/merge"
import {EditorState, type Extension} from "@codemirror/state"
import {EditorView, lineNumbers} from "@codemirror/view"
import {t} from "../../i18n"
import {comparisonPrecision} from "./restore-block-set"

/**
 * Read when a view is created: a later change between light and dark does not reach it.
 */
const theme = () =>
  EditorView.theme(
    {
      "&": {fontSize: "13px", backgroundColor: "transparent"},
      ".cm-scroller": {fontFamily: "var(--wb-mono)"},
      ".cm-gutters": {backgroundColor: "transparent", border: "none", color: "var(--wb-ink-faint)"},
      "& .cm-collapsedLines": {
        background: "var(--wb-hover)",
        color: "var(--wb-ink-soft)",
        font: "var(--wb-text-s) / 2 var(--wb-font)",
        "&:before, &:after": {content: "none"},
      },
    },
    {dark: document.documentElement.classList.contains("dark")},
  )

interface ComparisonOptions {
  parent: HTMLElement
  before: string
  after: string
  /** Offsets in the views are those of the texts, also where these have other line breaks than line feeds. */
  isExact: boolean
  extension: Extension
}

/** Two texts beside each other, for reading. */
export function createMergeView({parent, before, after, isExact, extension}: ComparisonOptions): MergeView {
  // Being read-only stops commands that would edit; not being editable also keeps the browser from
  // accepting input.
  const side = (doc: string) => ({
    doc,
    extensions: [
      lineNumbers(),
      EditorView.lineWrapping,
      EditorState.readOnly.of(true),
      EditorView.editable.of(false),
      EditorState.phrases.of({"$ unchanged lines": t("screens.comparison.unchanged_lines")}),
      isExact ? EditorState.lineSeparator.of("\n") : [],
      theme(),
      extension,
    ],
  })
  // Folding leaves three lines beside a change and needs eight to hide: 14 unchanged lines between
  // two changes fold, 13 don't.
  return new MergeView({
    parent,
    a: side(before),
    b: side(after),
    diffConfig: comparisonPrecision,
    collapseUnchanged: isExact ? undefined : {margin: 3, minSize: 8},
  })
}
