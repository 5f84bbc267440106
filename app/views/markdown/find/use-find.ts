import type {Text} from "@codemirror/state"
import {EditorView} from "@codemirror/view"
import {onScopeDispose, reactive, ref, watch} from "vue"
import {type QzEditor, showQzEditorSearchMatch} from "../../../../editor"
import {errorMessage} from "../../../../packages/core"
import {t} from "../../../i18n"
import {editorRepo} from "../repository"
import type {ViewContext} from "../view-context"
import {MatchFinder} from "./match-finder"
import {countMatches, type Match, type Matches, matchAt, nextMatch, preserveCaseReplacement} from "./matches"

interface Step {
  isBackwards?: boolean
  /** Goes to the match of this number, counted from 0, in place of the next one. */
  ordinal?: number
  /** For a match that begins before this place, the text stays where it is. */
  stillUntil?: number
}

/** Finds and replaces in the Markdown of the document, whichever way it is shown. */
export function useFind({state}: ViewContext) {
  const finder = new MatchFinder(() => t("ui.search_expression_too_slow"))
  const isOpen = ref(false)
  const input = reactive({
    query: "",
    replacement: "",
    matchCase: false,
    isExpression: false,
    preserveCase: false,
  })
  const result = reactive({count: 0, current: 0, error: ""})
  /** The match that shows, and the editor that shows it. */
  let shown: {editor: QzEditor; match: Match} | undefined
  /** Where the search goes on. */
  let position: number | undefined
  /** All of a text that hasn't changed since. */
  let found: {text: Text; matches: Matches} | undefined

  function clearMatch() {
    if (shown && !shown.editor.destroyed) showQzEditorSearchMatch(shown.editor.view, null)
    shown = undefined
  }

  /** Answers nothing when something else is to be found by now. */
  async function find(editor: QzEditor): Promise<Matches | undefined> {
    const text = editor.view.state.doc
    if (found?.text === text) return found.matches
    const {query, matchCase, isExpression} = input
    try {
      const matches = await finder.find(text, {query, ignoreCase: !matchCase, isExpression})
      if (matches && editor.view.state.doc !== text) return await find(editor)
      if (!matches) return
      result.error = ""
      found = {text, matches}
      return matches
    } catch (error) {
      result.error = errorMessage(error) || t("ui.invalid_regular_expression_pattern")
      return new Uint32Array()
    }
  }

  function reveal(editor: QzEditor, match: Match, isStill: boolean) {
    if (shown && shown.editor !== editor) clearMatch()
    shown = {editor, match}
    position = match.from
    const {view} = editor
    if (state.mode === "wysiwyg") return showQzEditorSearchMatch(view, match, !isStill)
    view.dispatch({
      selection: {anchor: match.from, head: match.to},
      effects: isStill ? [] : EditorView.scrollIntoView(match.from, {y: "center"}),
    })
  }

  async function goToMatch({isBackwards = false, ordinal, stillUntil = 0}: Step = {}) {
    const editor = editorRepo.getCurEditor()
    const matches = editor && input.query ? await find(editor) : undefined
    if (!editor || !matches) return
    const count = countMatches(matches)
    if (!count) return showNone()
    const start = position ?? (isBackwards ? Number.POSITIVE_INFINITY : -1)
    const index =
      ordinal === undefined ? nextMatch(matches, start, isBackwards) : ordinal < count ? ordinal : 0
    Object.assign(result, {count, current: index + 1})
    const match = matchAt(matches, index)
    reveal(editor, match, match.from < stillUntil)
  }

  function showNone() {
    Object.assign(result, {count: 0, current: 0})
    clearMatch()
  }

  const isWritable = () =>
    !(state.isLoading || state.isPreparing || !state.document || state.document.facts.isReadOnly)

  /** Replaces the matches by one edit, and goes on with the one of that number among those that remain. */
  async function replace(choose: (matches: Matches) => Matches, name: string, ordinal: number) {
    const editor = editorRepo.getCurEditor()
    const matches = editor && isWritable() ? await find(editor) : undefined
    if (!editor || !matches?.length || !isWritable()) return
    const {doc} = editor.view.state
    const chosen = choose(matches)
    const changes = Array.from({length: countMatches(chosen)}, (_, index) => {
      const {from, to} = matchAt(chosen, index)
      const {replacement, preserveCase} = input
      return {
        from,
        to,
        insert: preserveCase ? preserveCaseReplacement(replacement, doc.sliceString(from, to)) : replacement,
      }
    })
    // What the user asked for stands as it is: no rule of the keyboard changes it.
    editor.view.dispatch({changes, userEvent: name, filter: false})
    // A replacement that matches as well is in sight.
    const {from, insert} = changes.at(-1)!
    await goToMatch({ordinal, stillUntil: from + insert.length})
  }

  const replaceCurrentMatch = () => {
    const ordinal = Math.max(0, result.current - 1)
    const chosen = (matches: Matches) => {
      const at = matches.findIndex((from, at) => at % 2 === 0 && from === shown?.match.from)
      const start = at < 0 ? 2 * Math.min(ordinal, countMatches(matches) - 1) : at
      return matches.subarray(start, start + 2)
    }
    return replace(chosen, "input.replace", ordinal)
  }
  const replaceAllMatches = () => replace(matches => matches, "input.replace.all", 0)

  /** Finds the first match of what is to be found now. */
  function restart() {
    position = found = undefined
    result.error = ""
    if (isOpen.value && input.query) goToMatch()
    else {
      finder.stop()
      showNone()
    }
  }
  watch([isOpen, () => input.query, () => input.matchCase, () => input.isExpression], restart)
  watch(() => [state.document, state.mode, state.isLoading], restart, {flush: "post"})

  /** Leaves the caret on the match. */
  function close() {
    const last = shown
    isOpen.value = false
    clearMatch()
    const editor = editorRepo.getCurEditor()
    if (last && last.editor === editor) editor.revealSourceSelection(last.match.from, last.match.to)
    else editor?.focus()
  }

  onScopeDispose(() => finder.stop())
  return {isOpen, input, result, goToMatch, replaceCurrentMatch, replaceAllMatches, close}
}
