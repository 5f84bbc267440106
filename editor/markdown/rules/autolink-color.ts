/*
 * Makes detected links inherit their colour inside HTML elements that set one. It runs after
 * linkify and walks the children of each inline token with a stack of open, allowed elements.
 */
import type {StateCore, Token} from "markdown-it"
import {readHtmlTag} from "../html-tags"
import {isInlineHtmlTagAllowed, type SyntaxOptions} from "../syntax-options"

/**
 * The value is in group 1, 2 or 3, for double, single or no quotes.
 */
const attribute = (tag: string, name: string) =>
  new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)'|([^\\s"'>]+))`, "i").exec(tag)

const setsColor = (name: string, tag: string) => {
  const style = attribute(tag, "style")
  // The property has to begin a declaration: "color: red" counts, "background-color: red" doesn't.
  return (
    /(?:^|;)\s*color\s*:/i.test(style?.[1] ?? style?.[2] ?? "") ||
    (name === "font" && attribute(tag, "color") !== null)
  )
}

function colorLinks(tokens: Token[], options: SyntaxOptions) {
  const open: {name: string; colored: boolean}[] = []
  for (const token of tokens) {
    if (token.type === "html_inline") {
      const tag = readHtmlTag(token.content, 0)
      if (!tag || !isInlineHtmlTagAllowed(options, tag.name)) continue
      if (tag.closing) {
        // Only the innermost element can be closed, so a stray closing tag leaves the stack as it
        // is.
        if (open.at(-1)?.name === tag.name) open.pop()
      } else if (!tag.selfClosing) open.push({name: tag.name, colored: setsColor(tag.name, token.content)})
    } else if (token.type === "link_open" && token.info === "auto" && open.some(({colored}) => colored))
      token.attrJoin("style", "color:inherit;text-decoration:inherit")
  }
}

/** Lets detected links take the colour of the HTML element that they stand in. */
export const autolinkColor = (options: SyntaxOptions) => (state: StateCore) => {
  state.tokens.forEach(({type, content, children}) => {
    if (type === "inline" && children && content.includes("<")) colorLinks(children, options)
  })
}
