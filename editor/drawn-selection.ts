import {type Extension, Prec, type SelectionRange} from "@codemirror/state"
import {type BlockInfo, BlockType, drawSelection, EditorView, layer, RectangleMarker} from "@codemirror/view"

/** What has a caret of the browser's within an editor's text. The framework parts selectors at commas. */
const fields = "& input, & textarea, & [contenteditable=true]"

// The framework's rules depend on what has the keyboard. Whenever it moved, the browser would style anew all that an
// editor shows, which takes long in a note with a table of a thousand rows.
const hideNative = Prec.highest(
  EditorView.theme({
    ".cm-line": {
      "&::selection, & ::selection": {backgroundColor: "transparent !important"},
      caretColor: "transparent !important",
    },
    ".cm-content": {
      caretColor: "transparent !important",
      [fields]: {
        caretColor: "initial !important",
        "&::selection, & ::selection": {backgroundColor: "var(--qz-selection-bg, Highlight) !important"},
      },
    },
  }),
)

/** Says that an editor shows a selection, which the browser would mark in all that the editor shows beside its lines. */
const selecting = EditorView.editorAttributes.of(({hasFocus, state}) =>
  hasFocus && state.selection.ranges.some(range => !range.empty) ? {"data-qz-selecting": ""} : null,
)

/** What is drawn in place of whole lines around a position, such as a table. */
function drawnBlockAt(view: EditorView, position: number): BlockInfo | undefined {
  const line = view.lineBlockAt(position)
  const blocks = Array.isArray(line.type) ? line.type : [line]
  return blocks.find(
    ({type, from, to}) => type === BlockType.WidgetRange && from <= position && position <= to,
  )
}

/**
 * Covers the drawn blocks that a range begins and ends with, as far as it is on the page: the framework draws only what
 * lies between them.
 */
function coverEnds(view: EditorView, range: SelectionRange): RectangleMarker[] {
  const from = Math.max(range.from, view.viewport.from)
  const to = Math.min(range.to, view.viewport.to)
  const [first, last] = [drawnBlockAt(view, from), drawnBlockAt(view, to)]
  const content = view.contentDOM.getBoundingClientRect()
  const {left, top} = view.scrollDOM.getBoundingClientRect()
  const {scrollLeft, scrollTop} = view.scrollDOM
  const cover = (block: BlockInfo, above: number) =>
    new RectangleMarker(
      "cm-selectionBackground",
      content.left - left + scrollLeft,
      view.documentTop - top + scrollTop + block.top - above,
      content.width,
      block.height + above,
    )
  return [
    ...(first && first.to > from ? [cover(first, 0)] : []),
    // The framework ends too early by the page's margin.
    ...(last && last.from < to && last.from > from ? [cover(last, view.documentPadding.top)] : []),
  ]
}

const selections = layer({
  above: false,
  class: "cm-selectionLayer",
  markers: view =>
    view.state.selection.ranges
      .filter(range => !range.empty)
      .flatMap(range => [
        ...RectangleMarker.forRange(view, "cm-selectionBackground", range),
        ...coverEnds(view, range),
      ]),
  update: ({docChanged, selectionSet, viewportChanged}) => docChanged || selectionSet || viewportChanged,
})

/** Shows an editor's selection and carets by elements of their own, in place of the browser's. */
export function drawnSelection(): Extension {
  const [settings, carets, _selections, _hideNative, isNativeHidden] = drawSelection() as readonly Extension[]
  return [settings!, carets!, selections, hideNative, selecting, isNativeHidden!]
}
