import MarkdownIt, {type StateInline} from "markdown-it"
import {standardInlineRule} from "../rules/built-in"
import {rejectHashOnlyHeadings} from "../rules/heading"
import {htmlImageBlocks} from "../rules/html-image-block"
import {hideWikiPipes, restoreWikiPipes} from "./pipes"
import {wikiLinkRule} from "./rule"

/** A standard rule whose tokens know their place in the inline text: {from, to} in the meta of the first. */
function positioned(ruleName: string, tokenType: string) {
  const rule = standardInlineRule(ruleName)
  return (state: StateInline, silent: boolean) => {
    const from = state.pos
    const count = state.tokens.length
    if (!rule(state, silent)) return false
    const token = silent ? undefined : state.tokens.slice(count).find(({type}) => type === tokenType)
    if (token) token.meta = {...token.meta, from, to: state.pos}
    return true
  }
}

/** Finds the links of notes for the workspace's link index: standard Markdown and wiki links, nothing else. */
export const wikiMarkdownParser = new MarkdownIt({html: true})
  .disable(["lheading", "code"])
  .use(rejectHashOnlyHeadings)
  .use(htmlImageBlocks)
// Nothing is opened here: also the full address of a file is a link.
wikiMarkdownParser.validateLink = () => true

const {core, inline} = wikiMarkdownParser
core.ruler.before("block", "wiki_table_pipes", hideWikiPipes)
core.ruler.before("inline", "wiki_restore_pipes", restoreWikiPipes)
inline.ruler.before("link", "workspace_wiki", wikiLinkRule("workspace_wiki"))
inline.ruler.at("link", positioned("link", "link_open"))
inline.ruler.at("image", positioned("image", "image"))
