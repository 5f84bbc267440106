/*
 * Works on the flat token list in place: the first paragraph of a list item loses its mark, an
 * HTML token takes the mark's place, and the item's opening token gets a class.
 */
import type {StateCore} from "markdown-it"
import {htmlToken} from "./html-token"

const checkbox = /^\[([ xX])\](?:\s+|$)/

/** Turns "[ ]" and "[x]" at the start of a list item into checkboxes. */
export function tasks(state: StateCore) {
  const {tokens} = state
  tokens.forEach((token, index) => {
    if (token.type !== "inline" || !token.content.startsWith("[")) return
    const item = tokens[index - 2]
    if (tokens[index - 1]?.type !== "paragraph_open" || item?.type !== "list_item_open") return
    const mark = checkbox.exec(token.content)
    const text = token.children?.[0]
    // Where "[x]" is a defined reference, the first child is a link instead of text, and the item
    // stays as it is.
    if (!mark || text?.type !== "text") return
    text.content = text.content.replace(checkbox, "")
    const checked = mark[1] === " " ? "" : " checked"
    token.children!.unshift(htmlToken(state, `<input type="checkbox" disabled${checked}> `))
    item.attrJoin("class", "qz-task-item")
  })
}
