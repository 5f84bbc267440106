/*
 * Runs a small CodeMirror editor over the text of one table cell and translates between that text
 * and the cell's source. Reading splits the source into plain text and a list of unusual line
 * breaks; a state field carries that list through edits, and writing joins both again. Typed
 * changes reach the owner through its onInput, while changes made by code are kept quiet. During a
 * composition reports are held back, and the finished phrase is reported once. Parser support is
 * shared between cells, as long as they use the same options object.
 */
import {standardKeymap} from "@codemirror/commands"
import {type LanguageSupport, syntaxTree} from "@codemirror/language"
import {
  EditorSelection,
  EditorState,
  type Extension,
  Facet,
  MapMode,
  StateEffect,
  StateField,
  Transaction,
} from "@codemirror/state"
import {EditorView, keymap, ViewPlugin, type ViewUpdate} from "@codemirror/view"
import {drawnSelection} from "../../drawn-selection"
import {isInlineHtmlTagAllowed, type SyntaxOptions} from "../../markdown"
import {
  type CellBreak,
  type CellText,
  paragraphBreak,
  readCellText,
  writeCellText,
} from "../../markdown/tables"
import {misspelledWords} from "../../spelling"
import {
  cellLanguage,
  composingField,
  setComposing,
  syntaxOptionsFacet,
  type TextRange,
  visualModeFacet,
} from "../../syntax"
import {textDifference} from "../../syntax/raw-text"
import {editorTexts} from "../../texts"
import {isAtomic} from "../decorations/atomic"
import {buildTextDecorations} from "../decorations/inline"
import {isOnLineOf} from "../navigation/caret"
import {quickDrag} from "../pointer/quick-drag"
import {wordPress} from "../pointer/snapped-press"
import {inlineMathOffsetAtX} from "../widgets/inline-html"
import {type CaretPlace, type CaretStep, type CellInput, type CellInputOwner, isPointedTo} from "./cell-input"

/** Adds keys and the like to each Markdown cell while it is written in. Asked for in the document around it. */
export const cellExtension = Facet.define<Extension>()

/** Says that the line break at an offset is one of these, not the usual one. */
export const markCellBreak = StateEffect.define<CellBreak>({
  map: ({at, markup}, changes) => ({at: changes.mapPos(at, -1), markup}),
})
const resetBreaks = StateEffect.define<Omit<CellText, "text">>()

/** What the text doesn't say of its line breaks. */
const breaksField = StateField.define<Omit<CellText, "text">>({
  // Offsets here point at the newline characters of the cell's text. A newline without an entry is
  // a usual break.
  create: () => ({breaks: [], hasParagraphs: false}),
  update({breaks, hasParagraphs}, {changes, docChanged, effects}) {
    // A reset comes with offsets that already fit the new text, so it replaces the list unmapped;
    // moving them through the changes would shift them a second time.
    for (const effect of effects) if (effect.is(resetBreaks)) return effect.value
    const added = effects.filter(effect => effect.is(markCellBreak)).map(({value}) => value)
    if (!docChanged && !added.length) return {breaks, hasParagraphs}
    const kept = breaks.flatMap(({at, markup}) => {
      // An entry lives as long as its newline. With one at 5, typing two characters at 5 moves it
      // to 7, while deleting the character from 5 to 6 gives null and drops it.
      const moved = changes.mapPos(at, 1, MapMode.TrackAfter)
      return moved === null ? [] : {at: moved, markup}
    })
    // Added offsets go in as they are, so they must count in the text after the transaction. They
    // land at the end, which leaves the list unsorted.
    return {breaks: [...kept, ...added], hasParagraphs: hasParagraphs || added.length > 0}
  },
})

/** Hides Markdown away from the caret, as everywhere in the document. */
const textDecorations = ({editor}: CellInputOwner) =>
  ViewPlugin.define(
    view => ({
      decorations: buildTextDecorations(editor, view),
      update(update: ViewUpdate) {
        // Rebuilding could change the DOM around an unfinished phrase and disturb the input
        // method, so the old decorations are only moved along.
        if (view.composing) this.decorations = this.decorations.map(update.changes)
        else if (update.docChanged || update.selectionSet || update.focusChanged)
          this.decorations = buildTextDecorations(editor, view)
      },
    }),
    {
      decorations: ({decorations}) => decorations,
      provide: plugin =>
        EditorView.atomicRanges.of(view =>
          view.plugin(plugin)!.decorations.update({filter: (_from, _to, value) => isAtomic(value)}),
        ),
    },
  )

/**
 * Holds one entry, compared by identity: another options object makes a new parser even if its
 * values are equal.
 */
let language: {options: SyntaxOptions; support: LanguageSupport} | undefined

/** One for all cells: making a parser takes longer than opening a cell. */
export function cellLanguageFor(options: SyntaxOptions): LanguageSupport {
  if (language?.options !== options) language = {options, support: cellLanguage(options)}
  return language.support
}

/** A cell of a pipe table: a small editor for its Markdown. Line breaks in it are real ones. */
export class MarkdownInput implements CellInput {
  readonly dom: HTMLElement
  readonly view: EditorView
  /** Whether "<br>" is a line break under the syntax options. */
  readonly readsBreaks: boolean
  /**
   * Set around dispatches made by code. They run synchronously, so onUpdate sees the flag and
   * doesn't report them as typing.
   */
  private isQuiet = false
  private isComposing = false

  constructor(
    private readonly owner: CellInputOwner,
    source: string,
  ) {
    const {syntaxOptions, preferences} = owner.editor
    this.readsBreaks = isInlineHtmlTagAllowed(syntaxOptions, "br")
    const {text, ...breaks} = readCellText(source, this.readsBreaks)
    this.view = new EditorView({
      state: EditorState.create({
        doc: text,
        extensions: [
          breaksField.init(() => breaks),
          composingField,
          owner.view.state.facet(cellExtension),
          syntaxOptionsFacet.of(syntaxOptions),
          visualModeFacet.of(true),
          cellLanguageFor(syntaxOptions),
          textDecorations(owner),
          drawnSelection(),
          preferences.spellcheck ? misspelledWords() : [],
          EditorView.lineWrapping,
          wordPress,
          quickDrag,
          keymap.of(standardKeymap),
          EditorView.contentAttributes.of({
            class: "qz-cell-input",
            spellcheck: String(preferences.spellcheck === true),
            lang: preferences.locale ?? "zh-CN",
            "aria-label": editorTexts(preferences.locale).table.cell,
          }),
          EditorView.updateListener.of(update => this.onUpdate(update)),
          EditorView.domEventHandlers({
            compositionstart: () => this.knowComposition(true),
            compositionend: () => this.endComposition(),
          }),
        ],
      }),
    })
    this.dom = this.view.dom
    // Before the text makes room for the phrase, which is part of it.
    const begin = () => {
      this.isComposing = owner.editor.composing = true
    }
    // Capturing on the outer element runs ahead of the handlers on the content inside it, so
    // isComposing is already true when knowComposition dispatches.
    this.dom.addEventListener("compositionstart", begin, true)
  }

  private knowComposition(isComposing: boolean) {
    if (this.view.state.field(composingField) !== isComposing)
      this.view.dispatch({effects: setComposing.of(isComposing)})
  }

  private endComposition() {
    if (!this.isComposing) return
    this.owner.editor.finishComposition()
    // The framework reads the text that the composition leaves first.
    queueMicrotask(() => {
      // The cell may have been destroyed since the microtask was queued; destroy clears the flag,
      // and dispatching to the view is then avoided.
      if (!this.isComposing) return
      this.knowComposition(false)
      this.isComposing = false
      this.owner.onInput("input.type.compose")
    })
  }

  get composing() {
    return this.isComposing
  }

  private onUpdate({docChanged, transactions}: ViewUpdate) {
    if (!docChanged || this.isQuiet || this.isComposing) return
    // One update can hold several transactions: the last that names a user event decides, and
    // "input" stands in if none does.
    const events = transactions.map(transaction => transaction.annotation(Transaction.userEvent))
    this.owner.onInput(events.findLast(Boolean) ?? "input")
  }

  get source() {
    const {state} = this.view
    return writeCellText({text: state.doc.toString(), ...state.field(breaksField)})
  }

  setSource(source: string, isFromOthers = false) {
    if (source === this.source) return
    const {view} = this
    const {text, ...breaks} = readCellText(source, this.readsBreaks)
    // Only the differing part is replaced, which lets positions outside it survive. For the cell's
    // own change the caret goes behind the insert: "X" put in at 1 leaves it at 2. For a change
    // from others it is mapped along. Without a text difference only the breaks are reset.
    const change = textDifference(view.state.doc.toString(), text)
    this.isQuiet = true
    view.dispatch({
      changes: change,
      selection: change && !isFromOthers ? {anchor: change.from + change.insert.length} : undefined,
      effects: resetBreaks.of(breaks),
    })
    this.isQuiet = false
  }

  /** The source between two positions of the text. */
  sourceBetween(from: number, to: number): string {
    const {state} = this.view
    const {breaks} = state.field(breaksField)
    // A break at the end offset is left out, as its newline isn't in the slice. The others are
    // counted from the slice's start: one at 7 in a slice from 4 becomes 3.
    const inside = breaks.filter(({at}) => at >= from && at < to)
    return writeCellText({
      text: state.sliceDoc(from, to),
      breaks: inside.map(({at, markup}) => ({at: at - from, markup})),
      hasParagraphs: inside.some(({markup}) => markup === paragraphBreak),
    })
  }

  /** The selected part of each paragraph. */
  get selectedParagraphs(): TextRange[] {
    const {state} = this.view
    let {from, to} = state.selection.main
    const ranges: TextRange[] = []
    // Sorting is needed because each paragraph found moves the start on. A selection from 2 to 10
    // with a paragraph break at 5 gives 2 to 5 and 6 to 10; the newline itself belongs to neither.
    // Other breaks don't split, and an empty selection gives one empty range.
    for (const {at, markup} of state.field(breaksField).breaks.toSorted((a, b) => a.at - b.at)) {
      if (markup !== paragraphBreak || at < from || at >= to) continue
      ranges.push({from, to: at})
      from = at + 1
    }
    return [...ranges, {from, to}]
  }

  focus() {
    this.view.focus()
  }

  placeCaret(place: CaretPlace) {
    const {view} = this
    // Passing false asks for the nearest position, so a point outside the text still gives a
    // number instead of null.
    const at = (x: number, y: number) => view.posAtCoords({x, y}, false)
    const select = (anchor: number, head = anchor) =>
      view.dispatch({
        selection: EditorSelection.single(anchor, head),
        scrollIntoView: !isPointedTo(place),
        userEvent: "select",
      })
    if ("offset" in place) return select(Math.min(place.offset, view.state.doc.length))
    if ("anchor" in place) return select(at(place.anchor.x, place.anchor.y), at(place.head.x, place.head.y))
    if ("formula" in place) return select(this.placeInFormula(place))
    const position = place.edge === "start" ? 0 : view.state.doc.length
    // With an x, the caret enters on the first or last visual line at that x. The middle of the
    // line is used as height: a line from 100 to 120 is probed at 110. If the position has no
    // coordinates, the edge itself is taken.
    const line = place.x === undefined ? undefined : view.coordsAtPos(position)
    select(line ? at(place.x!, (line.top + line.bottom) / 2) : position)
  }

  selectAll() {
    this.view.dispatch({selection: {anchor: 0, head: this.view.state.doc.length}})
  }

  private placeInFormula({formula, rect, x}: Extract<CaretPlace, {formula: number}>): number {
    const {state} = this.view
    const formulas: TextRange[] = []
    syntaxTree(state).iterate({
      enter({name, from, to}) {
        if (name === "InlineMath") formulas.push({from, to})
      },
    })
    // Formulas are counted from 0 in the order of the text. An index that finds none falls back to
    // an empty range at the start.
    const {from, to} = formulas[formula] ?? {from: 0, to: 0}
    return from + inlineMathOffsetAtX(state.sliceDoc(from, to), rect, x)
  }

  endsAt(step: CaretStep) {
    const {state} = this.view
    const {empty, head} = state.selection.main
    // A selection never counts as being at the edge. Otherwise left and right need the exact end
    // of the text, so in a text of 12 characters "right" holds only at 12, while up and down ask
    // about the line.
    if (!empty) return false
    const edge = step === "left" || step === "up" ? 0 : state.doc.length
    return step === "left" || step === "right" ? head === edge : isOnLineOf(this.view, edge)
  }

  leave() {
    this.isQuiet = true
    this.view.dispatch({selection: {anchor: 0}, userEvent: "select"})
    this.isQuiet = false
  }

  destroy() {
    // A composition still running is ended for the surrounding editor too, since its composing
    // flag was set from here.
    if (this.isComposing) this.owner.editor.finishComposition()
    this.isComposing = false
    this.view.destroy()
  }
}
