import {type CompletionContext, type CompletionResult, setSelectedCompletion} from "@codemirror/autocomplete"
import {EditorState} from "@codemirror/state"
import {EditorView} from "@codemirror/view"
import {hasChosenCompletion, isCompleting} from "../../commands"
import type {EditorContext} from "../../context"
import {isSyntaxEnabled} from "../../markdown"
import {codeContextAt} from "../../syntax"
import {earlyKeys} from "./early-keys"
import {fenceLanguageContext, fenceLanguages} from "./fence-language"
import {latexCompletion} from "./latex"
import {completeReference} from "./references"
import {codeWords, emojiNames} from "./words"

const isInCode = (state: EditorState) =>
  codeContextAt(state)?.inline === false && !fenceLanguageContext(state, state.selection.main.head)

function complete(
  editor: EditorContext,
  context: CompletionContext,
): CompletionResult | null | Promise<CompletionResult | null> {
  const {state, pos, view} = context
  const {main, ranges} = state.selection
  if (state.readOnly || editor.composing || view?.composing) return null
  if (ranges.length > 1 || !main.empty || main.head !== pos) return null
  const language = fenceLanguageContext(state, pos)
  if (language) return fenceLanguages(state, language)
  const code = codeContextAt(state, pos)
  if (code) return code.inline ? null : (latexCompletion(context, code) ?? codeWords(context, code))
  const hasEmoji = isSyntaxEnabled(editor.syntaxOptions, "extended", "emoji")
  return (hasEmoji ? emojiNames(editor, context) : null) ?? completeReference(editor, context)
}

/**
 * Enter takes the first completion at once, but not in code: there most words bring a list, and Enter is a line break
 * till the user has gone to an entry.
 */
const chooseFirst = EditorView.updateListener.of(({state, view}) => {
  if (!isCompleting(state) || hasChosenCompletion(state) || isInCode(state)) return
  view.dispatch({effects: setSelectedCompletion(0)})
})

/** Completes links, emoji, formulas and the words of code while the user types. */
export function completions(editor: EditorContext) {
  const source = (context: CompletionContext) => complete(editor, context)
  const sources = [{autocomplete: source}]
  // In code, Enter doesn't ask for an entry.
  const choosing = (context: CompletionContext) => (isInCode(context.state) ? null : source(context))
  return [EditorState.languageData.of(() => sources), chooseFirst, earlyKeys(editor, choosing)]
}
