/*
 * Draws vertical guides between braces that stand on different lines, in a layer behind the text.
 * The pairs come from two passes over the visible ranges: the syntax tree gives those it knows,
 * then a scan for brace characters matches the ones left over. One map, keyed by the offset of the
 * opening brace, joins both passes and prevents duplicates. The pairs are then measured in the
 * view and cut to the visible part of the scroller, and the layer redraws them when text,
 * viewport, selection or syntax tree changes.
 */
import {matchBrackets, syntaxTree} from "@codemirror/language"
import type {EditorState, Extension} from "@codemirror/state"
import {EditorView, type LayerMarker, layer} from "@codemirror/view"
import type {SyntaxNode} from "@lezer/common"
import type {TextRange} from "../../syntax"

const MAX_SCAN = 50_000

/** A pair of braces over several lines; its guide stands at the indentation of the line that opens it. */
interface BraceGuide extends TextRange {
  column: number
}

const literal = /string|comment|regexp?|character|templateText/i

function isInLiteral(state: EditorState, position: number): boolean {
  // Side 1 picks the node that begins at the brace, and the walk upwards finds a literal that
  // holds it at any depth.
  for (let node: SyntaxNode | null = syntaxTree(state).resolveInner(position, 1); node; node = node.parent)
    if (literal.test(node.name)) return true
  return false
}

/** The width of a line's leading blanks and tabs. */
function indentation(state: EditorState, position: number): number {
  let column = 0
  for (const character of state.doc.lineAt(position).text)
    if (character === " ") column++
    else if (character === "\t") column += state.tabSize - (column % state.tabSize)
    else break
  return column
}

/** The pairs of braces that begin or end in some ranges, sorted by their beginning. */
export function braceGuideRanges(state: EditorState, ranges: readonly TextRange[]): BraceGuide[] {
  const {doc} = state
  /** Pairs on one line are none, but are known, too. */
  const guides = new Map<number, BraceGuide | undefined>()

  function add(from: number, to: number) {
    if (guides.has(from)) return
    const isOneLine = doc.lineAt(from).to >= to
    // The undefined entry marks a one-line pair as seen, so that the scan below doesn't match its
    // opening brace again.
    guides.set(from, isOneLine ? undefined : {from, to, column: indentation(state, from)})
  }

  for (const range of ranges) {
    syntaxTree(state).iterate({
      ...range,
      enter(node) {
        if (literal.test(node.name)) return false
        const {node: parent} = node
        const open = parent.getChild("{")
        const close = open && parent.getChild("}")
        if (close) add(open.from, close.from)
      },
    })
    for (const {index} of doc.sliceString(range.from, range.to).matchAll(/[{}]/g)) {
      const at = range.from + index
      if (guides.has(at) || isInLiteral(state, at)) continue
      const isOpen = doc.sliceString(at, at + 1) === "{"
      // A closing brace is matched backwards from behind it, so its partner may lie before the
      // range. `start` is then the closing one, which is why min and max sort the two.
      const match = matchBrackets(state, isOpen ? at : at + 1, isOpen ? 1 : -1, {
        brackets: "{}",
        maxScanDistance: MAX_SCAN,
      })
      if (!match?.matched || !match.end) continue
      add(Math.min(match.start.from, match.end.from), Math.max(match.start.from, match.end.from))
    }
  }
  return [...guides.values()].filter(guide => guide !== undefined).sort((a, b) => a.from - b.from)
}

/** A line without width, whose left border shows. */
class GuideMarker implements LayerMarker {
  constructor(
    private readonly left: number,
    private readonly top: number,
    private readonly height: number,
    private readonly isActive: boolean,
  ) {}

  /**
   * Equal markers let the layer keep the drawn elements as they are.
   */
  eq({left, top, height, isActive}: GuideMarker) {
    return left === this.left && top === this.top && height === this.height && isActive === this.isActive
  }

  draw() {
    const line = document.createElement("div")
    this.update(line)
    return line
  }

  update(line: HTMLElement) {
    line.className = `qz-code-brace-guide${this.isActive ? " qz-code-brace-guide-active" : ""}`
    Object.assign(line.style, {left: `${this.left}px`, top: `${this.top}px`, height: `${this.height}px`})
    return true
  }
}

function guideMarkers(view: EditorView): GuideMarker[] {
  const {state, scrollDOM, contentDOM, documentTop, scaleX, scaleY} = view
  const scroller = scrollDOM.getBoundingClientRect()
  const originX = scroller.left - scrollDOM.scrollLeft * scaleX
  const originY = scroller.top - scrollDOM.scrollTop * scaleY
  const firstLine = contentDOM.querySelector(".cm-line")
  const padding = firstLine ? Number.parseFloat(getComputedStyle(firstLine).paddingLeft) || 0 : 0
  const textLeft = contentDOM.getBoundingClientRect().left + padding - originX
  const {head} = state.selection.main
  return braceGuideRanges(state, view.visibleRanges).flatMap(({from, to, column}) => {
    // Runs from below the opening line to above the closing one, cut to the scroller: a pair on
    // adjacent lines leaves no height and gets no guide.
    const top = Math.max(scroller.top, documentTop + view.lineBlockAt(from).bottom * scaleY)
    const bottom = Math.min(scroller.bottom, documentTop + view.lineBlockAt(to).top * scaleY)
    if (bottom <= top) return []
    const left = textLeft + column * view.defaultCharacterWidth
    return [new GuideMarker(left, top - originY, bottom - top, from <= head && head <= to)]
  })
}

/** Dashed lines between braces that belong together; the ones around the caret are stronger. */
export const braceGuides: Extension = [
  layer({
    above: false,
    class: "qz-code-brace-guides",
    markers: guideMarkers,
    // The tree can grow while the text stays the same, since parsing goes on in the background.
    update: ({docChanged, viewportChanged, selectionSet, startState, state}) =>
      docChanged || viewportChanged || selectionSet || syntaxTree(startState) !== syntaxTree(state),
  }),
  EditorView.baseTheme({
    ".qz-code-brace-guides": {pointerEvents: "none"},
    ".qz-code-brace-guide": {
      position: "absolute",
      boxSizing: "border-box",
      borderLeft: "1px dashed color-mix(in srgb,currentColor 22%,transparent)",
    },
    ".qz-code-brace-guide-active": {
      borderLeftColor: "color-mix(in srgb,currentColor 45%,transparent)",
    },
  }),
]
