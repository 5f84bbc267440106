import type {Line} from "@lezer/markdown"

/** Whether a line begins where indented code would, were it not switched off. */
export const isDeep = (line: Line) => line.next >= 0 && line.indent >= line.baseIndent + 4

/** Whether a line begins with the marker of any list's item. */
export const startsItem = ({text, pos}: Line) => /^(?:[-+*]|\d{1,9}[.)])(?:[ \t]|$)/.test(text.slice(pos))
