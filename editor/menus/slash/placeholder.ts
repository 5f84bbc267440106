/*
 * Marks the caret's line with a class while that line is empty and ordinary text could start
 * there. The plugin works the decoration out anew when the view is created and at each update, and
 * keeps no other state. General conditions such as visual mode, focus and a single empty selection
 * are tested first; only then does isEmptyParagraph look at the line and its place in the syntax
 * tree. The class is all that is added, so the document stays unchanged.
 */
import {type EditorState, type Extension, RangeSet} from "@codemirror/state"
import {Decoration, type DecorationSet, type EditorView, ViewPlugin, type ViewUpdate} from "@codemirror/view"
import {bareQuotedContinuationLine} from "../../commands"
import {
  blankRunAt,
  codeContextAt,
  isHardBreakTailLine,
  nodeAt,
  outward,
  quotePrefix,
  sourceRangeOf,
  visualModeFacet,
} from "../../syntax"

const hint = Decoration.line({class: "pm-empty-placeholder"})
/**
 * Node names that may surround the caret. One outside this list, such as a list item, rules the
 * hint out.
 */
const textNodes = /^(?:Document|Blockquote|QuoteMark|Paragraph)$/

/** Whether a paragraph could begin on the caret's line, which is empty. */
function isEmptyParagraph(state: EditorState): boolean {
  const {head} = state.selection.main
  const line = state.doc.lineAt(head)
  // Comes first, because the checks below could accept such a line.
  if (isHardBreakTailLine(state, line.number)) return false
  if (head === line.to && bareQuotedContinuationLine(state, line.number)) return true
  // A line may hold its quote marks and still count as empty; anything longer than that prefix is
  // content.
  if (line.length > quotePrefix(line.text).length) return false
  const run = blankRunAt(state, line.number)
  // For a line in a blank run this alone decides, and the syntax tree is not consulted.
  if (run) return !run.inList
  // Looks back from the end of a line that holds a quote prefix, to find the node that the prefix
  // belongs to, and forward on a line without characters. Each node on the way outward has to
  // pass.
  return [...outward(nodeAt(state, line.to, line.length ? -1 : 1))].every(({name}) => textNodes.test(name))
}

/** Shows on the empty line with the caret how to insert something. */
export function emptyLinePlaceholder(requireFocus: boolean): Extension {
  const decorate = ({state, hasFocus}: EditorView): DecorationSet => {
    const {main, ranges} = state.selection
    // One of these is enough to hide the hint. Focus counts only if the caller asked for it.
    const isOff =
      (requireFocus && !hasFocus) ||
      !state.facet(visualModeFacet) ||
      state.readOnly ||
      sourceRangeOf(state) !== null
    // isEmptyParagraph looks only at the head of the main selection, so several ranges or selected
    // text have to be excluded before it.
    if (isOff || ranges.length > 1 || !main.empty || codeContextAt(state) || !isEmptyParagraph(state))
      return RangeSet.empty
    // A line decoration has to sit at the start of its line, not at the caret, which may stand
    // behind a quote prefix.
    return Decoration.set(hint.range(state.doc.lineAt(main.head).from))
  }
  return ViewPlugin.fromClass(
    class {
      decorations: DecorationSet
      constructor(view: EditorView) {
        this.decorations = decorate(view)
      }
      /**
       * Recomputes without asking what changed, since the result depends on focus, selection and
       * mode as well as on the text.
       */
      update({view}: ViewUpdate) {
        this.decorations = decorate(view)
      }
    },
    {decorations: value => value.decorations},
  )
}
