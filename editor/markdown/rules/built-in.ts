import MarkdownIt from "markdown-it"

const standard = new MarkdownIt()

/** A block rule of the tokenizer itself. Its ruler hands out whole chains only, so all others are switched off. */
export function standardBlockRule(name: string) {
  standard.block.ruler.enableOnly(name)
  return standard.block.ruler.getRules("")[0]!
}

/** An inline rule of the tokenizer itself. */
export function standardInlineRule(name: string) {
  standard.inline.ruler.enableOnly(name)
  return standard.inline.ruler.getRules("")[0]!
}
