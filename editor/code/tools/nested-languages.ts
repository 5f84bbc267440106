// Completions of the language that a block of code is written in, and snippets that stay in the block.
import {hasNextSnippetField, nextSnippetField, prevSnippetField} from "@codemirror/autocomplete"
import type {LanguageDescription} from "@codemirror/language"
import {
  type ChangeSpec,
  Compartment,
  EditorState,
  type Extension,
  Prec,
  type Transaction,
} from "@codemirror/state"
import {type EditorView, keymap, ViewPlugin, type ViewUpdate} from "@codemirror/view"
import {fenceLanguage} from "../../markdown"
import {type CodeContext, codeAroundSelection, codeContextAt} from "../../syntax"
import {findFenceLanguage} from "../../syntax/languages"
import {acceptFirst} from "../completions/accept-first"

const support = new Compartment()

function languageAt(state: EditorState): LanguageDescription | undefined {
  const code = state.readOnly ? undefined : codeAroundSelection(state)
  return (code && findFenceLanguage(fenceLanguage(code.language))) ?? undefined
}

/**
 * Gives the editor what the language of the code at the caret brings along beside its grammar. It stays when the caret
 * leaves: it acts in that language only, and changing it closes an open list of completions.
 */
const loadSupport = ViewPlugin.fromClass(
  class {
    private current?: LanguageDescription
    private destroyed = false

    constructor(private readonly view: EditorView) {
      this.follow()
    }

    update({docChanged, selectionSet}: ViewUpdate) {
      if (docChanged || selectionSet) this.follow()
    }

    private follow() {
      const language = languageAt(this.view.state)
      if (!language || language === this.current) return
      this.current = language
      language.load().then(
        loaded => {
          if (this.destroyed || this.current !== language) return
          // The editor has HTML's already, for its Markdown.
          const extension = language.name === "HTML" ? [] : loaded.support
          this.view.dispatch({effects: support.reconfigure(extension)})
        },
        () => {},
      )
    }

    destroy() {
      this.destroyed = true
    }
  },
)

/** The lines that a completion adds to code in a quote, which lack the quote's marks. */
function missingPrefixes({changes, newDoc, startState}: Transaction, code: CodeContext): ChangeSpec[] {
  const found: ChangeSpec[] = []
  changes.iterChanges((fromA, _toA, fromB, toB, inserted) => {
    if (inserted.lines < 2 || fromA < code.from || fromA > code.to) return
    const {text} = startState.doc.lineAt(fromA)
    const copied = /^\s*/.exec(text)![0].length
    const indentation = /^\s*/.exec(text.slice(code.prefix.length))![0]
    const first = newDoc.lineAt(fromB).number
    for (let number = first + 1; number <= newDoc.lineAt(toB).number; number++) {
      const line = newDoc.line(number)
      // With the line break: what stands at the line's start stays behind the marks.
      found.push({from: line.from - 1, to: line.from + copied, insert: `\n${code.prefix}${indentation}`})
    }
  })
  return found
}

const keepInQuote = EditorState.transactionFilter.of(transaction => {
  if (!transaction.docChanged || !transaction.isUserEvent("input.complete")) return transaction
  const code = codeContextAt(transaction.startState)
  if (!code || code.inline || !code.prefix.includes(">")) return transaction
  const changes = missingPrefixes(transaction, code)
  return changes.length ? [transaction, {changes, sequential: true}] : transaction
})

export const nestedCodeLanguages: Extension = [
  support.of([]),
  loadSupport,
  keepInQuote,
  Prec.highest(
    keymap.of([
      {
        key: "Tab",
        run: view => (hasNextSnippetField(view.state) ? nextSnippetField(view) : acceptFirst(view)),
        shift: prevSnippetField,
      },
    ]),
  ),
]
