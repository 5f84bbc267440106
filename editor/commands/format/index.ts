/*
 * Turns command ids such as "inline.bold" or "block.hr" into CodeMirror commands that can be run
 * on an editor target. An id is looked up in a fixed table first, then among the insertable
 * templates, and one found in neither gets a command that returns false. Inline commands first try
 * to leave markup at the selection and toggle marks or tags only when there is nothing to leave.
 * Commands for other ids first pass through a step that strips blanks too deep for a block to
 * begin behind.
 */
import type {EditorState, StateCommand, Transaction} from "@codemirror/state"
import {enclosing, isLocked} from "../../syntax"
import {leaveMarkup} from "../inline-markup/leave"
import {markupsAround, toggleInlineMarkup} from "../inline-markup/toggle"
import {parsedAtCaret} from "../keys/parsed-text"
import {setHeadingCommand} from "./heading"
import {withoutDeepIndent} from "./indented-text"
import {toggleLinePrefixCommand} from "./line-prefix"
import {insertTemplate, templateOf} from "./templates"
import {insertTable, wrapInCode, wrapInMath} from "./wrap-block"

/**
 * What formats text where marks can't: blanks would make text of those of a raised one, and others could open a block of
 * code with those beside them, as "~~~" does at the start of a line.
 */
const tagsInstead: Readonly<Record<string, string>> = {"~": "sub", "~~": "s", "^": "sup"}

/**
 * Builds the transaction with plain marks first and inspects its resulting state before choosing.
 * Both candidates start from the same `state` and nothing is dispatched here, so the unused one
 * leaves no trace.
 */
function toggleMarks(state: EditorState, open: string, close: string): Transaction {
  const tag = tagsInstead[open]
  const withMarks = toggleInlineMarkup(state, open, close)
  if (!tag) return withMarks
  const {from, to} = state.selection.main
  // Tags count only if they reach the end of the selection too. They are then toggled as tags
  // again, whatever the marks would do.
  const isTagged = markupsAround(state, from, `<${tag}>`).some(markup => markup.to >= to)
  const line = withMarks.newDoc.lineAt(withMarks.newSelection.main.from)
  // A function, so that the changed text is examined only when no tags were found.
  const opensCode = () => enclosing(parsedAtCaret(withMarks.state), line.to, -1, "FencedCode") !== undefined
  return isTagged || opensCode() ? toggleInlineMarkup(state, `<${tag}>`, `</${tag}>`) : withMarks
}

const inlineMarkupCommand =
  (open: string, close = open): StateCommand =>
  target => {
    // False tells a keymap that the key wasn't handled, so it may try other bindings.
    if (isLocked(target.state)) return false
    const {state} = target
    const leaving = leaveMarkup(state, open, close)
    target.dispatch(leaving ? state.update(leaving) : toggleMarks(state, open, close))
    return true
  }

/**
 * Level 3, for example, gives the id "block.heading3" and the prefix "### ". `as const` keeps each
 * pair a tuple, as the Map's constructor needs.
 */
const headings = [1, 2, 3, 4, 5, 6].map(
  level => [`block.heading${level}`, setHeadingCommand(`${"#".repeat(level)} `)] as const,
)

const formatCommands = new Map<string, StateCommand>([
  ["inline.bold", inlineMarkupCommand("**")],
  ["inline.italic", inlineMarkupCommand("*")],
  ["inline.strike", inlineMarkupCommand("~~")],
  ["inline.highlight", inlineMarkupCommand("==")],
  ["inline.code", inlineMarkupCommand("`")],
  ["inline.underline", inlineMarkupCommand("<u>", "</u>")],
  ["inline.sub", inlineMarkupCommand("~")],
  ["inline.sup", inlineMarkupCommand("^")],
  ["inline.math", inlineMarkupCommand("$")],
  ["inline.link", inlineMarkupCommand("[", "](https://)")],
  ["inline.image", inlineMarkupCommand("![", "](image.png)")],
  ["block.paragraph", setHeadingCommand("")],
  ...headings,
  ["block.code", wrapInCode],
  ["block.math", wrapInMath],
  ["block.table", insertTable],
  ["block.blockquote", toggleLinePrefixCommand("> ")],
  ["block.bulletList", toggleLinePrefixCommand("- ")],
  ["block.orderedList", toggleLinePrefixCommand("1. ")],
  ["block.taskList", toggleLinePrefixCommand("- [ ] ")],
])

/** The command of an id; one that refuses for an id without any. None of them looks at whether it acts on code. */
export function createFormatCommand(id: string): StateCommand {
  const template = templateOf(id)
  // "block.hr" is not in the table, so its template "---" is inserted; a bare "drawing-" has
  // neither and is refused.
  const command = formatCommands.get(id) ?? (template === undefined ? () => false : insertTemplate(template))
  return id.startsWith("inline.") ? command : withoutDeepIndent(command)
}
