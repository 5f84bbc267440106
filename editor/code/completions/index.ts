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
import {linkTargetContext} from "./targets"
import {codeWords, emojiNames, mayBeNoEmoji} from "./words"

/**
 * Whether Enter takes the first entry of a list by itself. In code most words bring one: there Enter is a line break till
 * the user has gone to an entry.
 */
function isTakenByEnter(state: EditorState): boolean {
  const {head} = state.selection.main
  if (codeContextAt(state)?.inline === false) return fenceLanguageContext(state, head) !== undefined
  return !mayBeNoEmoji(state) || linkTargetContext(state, head) !== undefined
}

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
  return completeReference(editor, context) ?? (hasEmoji ? emojiNames(editor, context) : null)
}

const chooseFirst = EditorView.updateListener.of(({state, view}) => {
  if (!isCompleting(state) || hasChosenCompletion(state) || !isTakenByEnter(state)) return
  view.dispatch({effects: setSelectedCompletion(0)})
})

/** Completes links, emoji, formulas and the words of code while the user types. */
export function completions(editor: EditorContext) {
  const source = (context: CompletionContext) => complete(editor, context)
  const sources = [{autocomplete: source}]
  const choosing = (context: CompletionContext) => (isTakenByEnter(context.state) ? source(context) : null)
  return [EditorState.languageData.of(() => sources), chooseFirst, earlyKeys(editor, choosing)]
}
