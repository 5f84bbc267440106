import {syntaxTree} from "@codemirror/language"
import type {Extension} from "@codemirror/state"
import {EditorView, type PluginValue, ViewPlugin} from "@codemirror/view"
import {IterMode} from "@lezer/common"

/** The page's dictionary, where it has one. */
interface Dictionary {
  isMisspelled(word: string): boolean
  addToWhitelist(word: string): Promise<unknown>
}

export const dictionaryOf = (page: {desktopBridge?: {spellcheck?: Dictionary}} = globalThis as never) =>
  page.desktopBridge?.spellcheck

/** What isn't written in a language that people speak. */
const literalNodes =
  /^(?:Inline(?:Code|Math)|FencedCode|CodeBlock|CodeInfo|HTMLBlock|HTMLTag|Comment(?:Block)?|URL|LinkLabel|LinkReference|Entity|Emoji|FrontMatter)$/

/** Whole words, or names like "notes.md"; not the halves of one whose other half is bold or the like. */
const words =
  /(?<![\p{L}\p{N}][*_~=]{1,3})(?<![\p{L}\p{N}])[\p{L}\p{N}]+(?:['’.-][\p{L}\p{N}]+)*(?![*_~=]{1,3}[\p{L}\p{N}])/gu

/** All editors of the page underline their words with it. Its rule stands in the style sheets. */
const HIGHLIGHT = "qz-misspelled"

function sharedHighlight(): Highlight {
  const highlight = CSS.highlights.get(HIGHLIGHT) ?? new Highlight()
  CSS.highlights.set(HIGHLIGHT, highlight)
  return highlight
}

/** Underlines words on the page. The text's own elements stay as they are, so that nothing disturbs who types. */
class MisspelledWords implements PluginValue {
  private marked: Range[] = []
  private readonly loading: number
  private readonly dictionary = dictionaryOf()!
  private isReady = false

  constructor(private readonly view: EditorView) {
    // The first question loads the dictionary, which holds the page up.
    this.loading = requestIdleCallback(() => {
      this.dictionary.isMisspelled("a")
      this.isReady = true
      this.update()
    })
  }

  update() {
    if (!this.isReady) return
    this.view.requestMeasure({key: this, read: () => this.find(), write: found => this.mark(found)})
  }

  private find(): Range[] {
    // Contrast themes of the system make a selection of every highlight.
    if (matchMedia("(forced-colors: active)").matches) return []
    const {view, dictionary} = this
    const {state, visibleRanges, hasFocus} = view
    const {main} = state.selection
    const found: Range[] = []
    for (const {from, to} of visibleRanges) {
      const literals = this.literals(from, to)
      for (const {0: word, index} of state.sliceDoc(from, to).matchAll(words)) {
        const begin = from + index
        const end = begin + word.length
        const isTyped = hasFocus && main.empty && main.head === end
        if (isTyped || !dictionary.isMisspelled(word)) continue
        if (literals.some(literal => literal.from < end && literal.to > begin)) continue
        const range = this.place(begin, end)
        // What is hidden or drawn as something else has no such text on the page.
        if (range.toString() === word) found.push(range)
      }
    }
    return found
  }

  private literals(from: number, to: number) {
    const found: {from: number; to: number}[] = []
    syntaxTree(this.view.state).iterate({
      from,
      to,
      mode: IterMode.IgnoreMounts | IterMode.IgnoreOverlays,
      enter: ({name, from, to}) => {
        if (!literalNodes.test(name)) return
        found.push({from, to})
        return false
      },
    })
    return found
  }

  private place(from: number, to: number) {
    const range = this.view.dom.ownerDocument.createRange()
    const [start, end] = [this.view.domAtPos(from, 1), this.view.domAtPos(to, -1)]
    range.setStart(start.node, start.offset)
    range.setEnd(end.node, end.offset)
    return range
  }

  private mark(found: Range[]) {
    const highlight = sharedHighlight()
    for (const range of this.marked) highlight.delete(range)
    for (const range of found) highlight.add(range)
    this.marked = found
  }

  destroy() {
    cancelIdleCallback(this.loading)
    this.mark([])
  }
}

const marking = [
  ViewPlugin.fromClass(MisspelledWords),
  EditorView.contentAttributes.of({"data-qz-spelling": ""}),
]

/**
 * Underlines the words that the page's dictionary doesn't know. The browser's own underlines go by another one, which it
 * may not have, and which never hears of the user's words.
 */
export const misspelledWords = (): Extension => (dictionaryOf() ? marking : [])
