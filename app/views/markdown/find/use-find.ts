import {EditorView} from "@codemirror/view"
import {onScopeDispose, reactive, ref, watch} from "vue"
import {type QzEditor, showQzEditorSearchMatch} from "../../../../editor"
import {errorMessage} from "../../../../packages/core"
import {t} from "../../../i18n"
import {editorRepo} from "../repository"
import type {ViewContext} from "../view-context"
import {createMatchFinder} from "./match-finder"
import {type Match, nextMatch, preserveCaseReplacement} from "./matches"

interface Step {
  isBackwards?: boolean
  /** Goes to the match of this number, counted from 0, in place of the next one. */
  ordinal?: number
  /** For a match that begins before this place, the text stays where it is. */
  stillUntil?: number
}

/** Finds and replaces in the Markdown of the document, whichever way it is shown. */
export function useFind({state}: ViewContext) {
  const finder = createMatchFinder(() => t("ui.search_expression_too_slow"))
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

  const textOf = ({view}: QzEditor) => view.state.doc.toString()

  function clearMatch() {
    if (shown && !shown.editor.destroyed) showQzEditorSearchMatch(shown.editor.view, null)
    shown = undefined
  }

  async function find(editor: QzEditor): Promise<Match[] | undefined> {
    result.error = ""
    const text = textOf(editor)
    const {query, matchCase, isExpression} = input
    try {
      const matches = await finder.find(text, {query, ignoreCase: !matchCase, isExpression})
      return isOpen.value && !editor.destroyed && textOf(editor) === text ? matches : undefined
    } catch (error) {
      result.error = errorMessage(error) || t("ui.invalid_regular_expression_pattern")
      return []
    }
  }

  function reveal(editor: QzEditor, match: Match, isStill: boolean) {
    if (shown && shown.editor !== editor) clearMatch()
    shown = {editor, match}
    const {view} = editor
    if (state.mode === "wysiwyg") return showQzEditorSearchMatch(view, match, !isStill)
    view.dispatch({
      selection: {anchor: match.from, head: match.to},
      effects: isStill ? [] : EditorView.scrollIntoView(match.from, {y: "center"}),
    })
  }

  async function goToMatch({isBackwards = false, ordinal, stillUntil = 0}: Step = {}) {
    const editor = editorRepo.getCurEditor()
    const matches = editor && (await find(editor))
    if (!matches) return
    result.count = matches.length
    if (!matches.length) {
      result.current = 0
      clearMatch()
      return
    }
    const position = shown?.match.from ?? (isBackwards ? Number.POSITIVE_INFINITY : -1)
    const index =
      ordinal === undefined
        ? nextMatch(matches, position, isBackwards)
        : ordinal < matches.length
          ? ordinal
          : 0
    result.current = index + 1
    reveal(editor, matches[index]!, matches[index]!.from < stillUntil)
  }

  const isWritable = () =>
    !(state.isLoading || state.isPreparing || !state.document || state.document.facts.isReadOnly)

  /** Replaces the matches by one edit, and goes on with the one of that number among those that remain. */
  async function replace(choose: (matches: Match[]) => Match[], name: string, ordinal: number) {
    const editor = editorRepo.getCurEditor()
    const matches = editor && isWritable() ? await find(editor) : undefined
    if (!editor || !matches?.length || !isWritable()) return
    const {doc} = editor.view.state
    const changes = choose(matches).map(({from, to}) => {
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
    const chosen = (matches: Match[]) =>
      matches.find(({from}) => from === shown?.match.from) ?? matches[Math.min(ordinal, matches.length - 1)]!
    return replace(matches => [chosen(matches)], "input.replace", ordinal)
  }
  const replaceAllMatches = () => replace(matches => matches, "input.replace.all", 0)

  function restart() {
    clearMatch()
    Object.assign(result, {count: 0, current: 0, error: ""})
    if (isOpen.value && input.query) goToMatch()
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
