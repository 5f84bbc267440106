/// <reference path="./plugins.d.ts" />
import type {StateCore} from "markdown-it"
import {full as emoji} from "markdown-it-emoji"
import mark from "markdown-it-mark"
import {formattingDelimiters} from "../formatting/delimiters"
import {plainTildesRule} from "../formatting/plain-tildes"
import {isSyntaxEnabled, type SyntaxItem, type SyntaxOptions} from "../syntax-options"
import type {Tokenizer} from "../tokens"
import {hideWikiPipes, restoreWikiPipes} from "../wiki/pipes"
import {wikiLinkRule} from "../wiki/rule"
import {alerts} from "./alerts"
import {autolinkColor} from "./autolink-color"
import {bareLinks} from "./bare-links"
import {explicitTarget} from "./explicit-target"
import {footnotePlugin} from "./footnotes"
import {htmlFormatting} from "./formatting"
import {frontMatter} from "./front-matter"
import {rejectHashOnlyHeadings} from "./heading"
import {htmlImageBlocks} from "./html-image-block"
import {lineIndents} from "./line-indents"
import {mathPlugin} from "./math"
import {tasks} from "./tasks"
import {tableOfContents} from "./toc"

/** A byte order mark would make text of a heading or list behind it. Front matter knows it. */
function blankByteOrderMark(state: StateCore) {
  state.src = state.src.replace(/^\ufeff(?!---)/, " ")
}

/** Notes also name files by their full address, "file:///home/ann/plan.pdf", or as Windows does: "C:\notes\plan.pdf". */
function allowFileAddresses(md: Tokenizer) {
  const isSafe = md.validateLink.bind(md)
  md.validateLink = address => /^file:/i.test(address) || isSafe(address)
  const normalize = md.normalizeLink.bind(md)
  md.normalizeLink = address =>
    normalize(/^[a-z]:\\/i.test(address) ? address.replaceAll("\\", "/") : address)
}

/**
 * Gives a tokenizer the program's dialect. The order decides which rule sees a text first: of two rules put before
 * the same one, the earlier runs first; of two put after it, the later.
 */
export function installRules(md: Tokenizer, options: SyntaxOptions) {
  const {block, core, inline} = md
  const has = (item: SyntaxItem<"extended">) => isSyntaxEnabled(options, "extended", item)

  md.disable(["lheading", "code"])
  rejectHashOnlyHeadings(md)
  htmlImageBlocks(md)
  allowFileAddresses(md)
  bareLinks(md)
  lineIndents(md)
  block.ruler.before("hr", "qz_front_matter", frontMatter)

  if (!has("tables")) md.disable("table")
  if (!has("strikethrough")) md.disable("strikethrough")
  if (has("highlight")) md.use(mark)
  if (has("footnotes")) footnotePlugin(md)
  // Names between colons only: ":)" stays what the user typed.
  if (has("emoji")) md.use(emoji, {shortcuts: {}})
  if (has("math")) mathPlugin(md)

  core.ruler.after("normalize", "qz_byte_order_mark", blankByteOrderMark)
  core.ruler.before("block", "qz_wiki_pipes", hideWikiPipes)
  core.ruler.before("inline", "qz_wiki_restore_pipes", restoreWikiPipes)
  inline.ruler.before("link", "qz_wiki", wikiLinkRule("qz_wiki"))
  inline.ruler.before("link", "qz_explicit_link_target", explicitTarget("["))
  inline.ruler.before("image", "qz_explicit_image_target", explicitTarget("!["))

  if (!has("strikethrough")) inline.ruler.before("escape", "qz_plain_tildes", plainTildesRule)
  const markers = formattingDelimiters(has("highlight"), has("strikethrough"), has("scripts"))
  htmlFormatting(md, markers, options.html.enabled, has("math"))
  core.ruler.after("linkify", "qz_html_autolink_color", autolinkColor(options))

  if (has("tasks")) core.ruler.after("inline", "qz_tasks", tasks)
  core.ruler.after("inline", "qz_alerts", alerts)
  if (has("toc")) core.ruler.after("inline", "qz_toc", tableOfContents)
}
