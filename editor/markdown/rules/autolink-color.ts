import type {StateCore} from "markdown-it"
import {readHtmlTag} from "../html-tags"
import {isInlineHtmlTagAllowed, type SyntaxOptions} from "../syntax-options"

const attribute = (tag: string, name: string) =>
  new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)'|([^\\s"'>]+))`, "i").exec(tag)

const setsColor = (name: string, tag: string) => {
  const style = attribute(tag, "style")
  return (
    /(?:^|;)\s*color\s*:/i.test(style?.[1] ?? style?.[2] ?? "") ||
    (name === "font" && attribute(tag, "color") !== null)
  )
}

/** Lets detected links take the colour of the HTML element that they stand in. */
export const autolinkColor = (options: SyntaxOptions) => (state: StateCore) => {
  for (const {type, children} of state.tokens) {
    if (type !== "inline" || !children?.some(child => child.type === "html_inline")) continue
    const open: {name: string; colored: boolean}[] = []
    for (const child of children) {
      if (child.type === "html_inline") {
        const tag = readHtmlTag(child.content, 0)
        if (!tag || !isInlineHtmlTagAllowed(options, tag.name)) continue
        if (tag.closing) {
          if (open.at(-1)?.name === tag.name) open.pop()
        } else if (!tag.selfClosing) open.push({name: tag.name, colored: setsColor(tag.name, child.content)})
      } else if (child.type === "link_open" && child.info === "auto" && open.some(({colored}) => colored))
        child.attrJoin("style", "color:inherit;text-decoration:inherit")
    }
  }
}
