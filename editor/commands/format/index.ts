import type {StateCommand} from "@codemirror/state"
import {isLocked} from "../../syntax"
import {leaveMarkup} from "../inline-markup/leave"
import {toggleInlineMarkup} from "../inline-markup/toggle"
import {setHeadingCommand} from "./heading"
import {toggleLinePrefixCommand} from "./line-prefix"
import {insertTemplate, templateOf} from "./templates"
import {insertTable, wrapInCode, wrapInMath} from "./wrap-block"

const inlineMarkupCommand =
  (open: string, close = open): StateCommand =>
  target => {
    if (isLocked(target.state)) return false
    const {state} = target
    const leaving = leaveMarkup(state, open, close)
    target.dispatch(leaving ? state.update(leaving) : toggleInlineMarkup(state, open, close))
    return true
  }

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
  return formatCommands.get(id) ?? (template === undefined ? () => false : insertTemplate(template))
}
