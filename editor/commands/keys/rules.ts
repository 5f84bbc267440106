import {isolateHistory} from "@codemirror/commands"
import {syntaxTree} from "@codemirror/language"
import type {Extension} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import type {SyntaxNode} from "@lezer/common"
import {
  isComposing,
  isFrontMatterPending,
  isPendingRuleLine,
  pendingRuleField,
  pendingRuleHistory,
  setPendingRule,
  sourceRangeOf,
  visualModeFacet,
} from "../../syntax"
import {leaveBlockWidget, topBlockAt} from "../../visual"
import {closeFrontMatterOnEnter} from "../front-matter-closing"

type RuleKey =
  "ArrowLeft" | "ArrowRight" | "ArrowUp" | "ArrowDown" | "Backspace" | "Delete" | "Enter" | "Shift-Enter"

/** The rule that the single selection lies in, if it is a caret or covers just the rule. */
function ruleAtSelection({state}: EditorView): SyntaxNode | undefined {
  const {main, ranges} = state.selection
  if (ranges.length > 1) return
  for (const side of [-1, 1] as const)
    for (let node: SyntaxNode | null = syntaxTree(state).resolve(main.from, side); node; node = node.parent) {
      if (node.name !== "HorizontalRule" || node.from > main.from || node.to < main.to) continue
      if (main.empty || (node.from === main.from && node.to === main.to)) return node
    }
}

/** Backspace at the start of the line below a rule removes the rule. */
function deleteRuleBackward(view: EditorView): boolean {
  const {state} = view
  const {main, ranges} = state.selection
  const line = state.doc.lineAt(main.head)
  if (state.readOnly || ranges.length > 1 || !main.empty || main.head !== line.from || line.number === 1)
    return false
  const rule = topBlockAt(state, line.from - 1, -1)
  if (rule?.name !== "HorizontalRule" || isPendingRuleLine(state, rule.from)) return false
  if (!/^\n{1,2}$/.test(state.sliceDoc(rule.to, line.from))) return false
  view.dispatch({
    changes: {from: rule.from, to: line.from},
    selection: {anchor: rule.from},
    annotations: isolateHistory.of("full"),
    scrollIntoView: true,
    userEvent: "delete.backward",
  })
  return true
}

/** Enter behind the dashes that were being typed turns them into a rule and goes on below it. */
function finishPendingRule(view: EditorView, key: RuleKey): boolean {
  const {state} = view
  const {head} = state.selection.main
  if (key !== "Enter" || state.readOnly || head !== state.doc.lineAt(head).to) return false
  view.dispatch({
    changes: {from: head, insert: "\n\n"},
    selection: {anchor: head + 2},
    effects: setPendingRule.of(null),
    annotations: isolateHistory.of("full"),
    scrollIntoView: true,
    userEvent: "input.format",
  })
  return true
}

function replaceRule(view: EditorView, {from, to}: SyntaxNode, key: RuleKey): boolean {
  if (view.state.readOnly) return false
  if (key.endsWith("Enter"))
    view.dispatch({
      changes: {from: to, insert: "\n\n"},
      selection: {anchor: to + 2},
      scrollIntoView: true,
      userEvent: "input",
    })
  else view.dispatch({changes: {from, to}, selection: {anchor: from}, userEvent: "delete"})
  return true
}

/** What a key does at a horizontal rule, or where one is being typed. */
export const editRule =
  (key: RuleKey) =>
  (view: EditorView): boolean => {
    const {state} = view
    const {main, ranges} = state.selection
    if (!state.facet(visualModeFacet) || isComposing(state)) return false
    if (key === "Enter" && closeFrontMatterOnEnter(view)) return true
    if (sourceRangeOf(state)) return false
    const isCaret = ranges.length === 1 && main.empty
    if (isCaret && isFrontMatterPending(state) && main.head <= state.doc.line(1).to) return false
    if (isCaret && isPendingRuleLine(state, main.head)) return finishPendingRule(view, key)
    if (key === "Backspace" && deleteRuleBackward(view)) return true
    const rule = ruleAtSelection(view)
    if (!rule || isPendingRuleLine(state, rule.from)) return false
    if (key === "ArrowLeft" || key === "ArrowRight")
      return leaveBlockWidget(view, rule.from, key === "ArrowLeft")
    if (key === "ArrowUp" || key === "ArrowDown")
      return leaveBlockWidget(view, rule.from, key === "ArrowUp", main.goalColumn)
    return replaceRule(view, rule, key)
  }

/** Horizontal rules: typed as text until Enter, then stepped over, selected and deleted as one thing. */
export const ruleEditing: Extension = [pendingRuleField, pendingRuleHistory]
