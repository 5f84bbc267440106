import {parser} from "@lezer/markdown"
import type {MarkdownBlock} from "../blocks"
import {frontMatterSyntax} from "../front-matter/syntax"
import {MathFence} from "../math/fence"
import {MarkdownReader} from "../reader"
import {isSyntaxEnabled, type SyntaxOptions} from "../syntax-options"
import {isTocMarker} from "../toc"
import {wikiLinkAt} from "../wiki/link"
import {nestedBlocks} from "./nested-blocks"
import type {IndexedBlock, IndexedBlockType, MarkdownIndex} from "./records"

/** Rules that only matter for showing a text. */
const unneededRules = ["qz_toc", "qz_tasks", "qz_alerts", "qz_html_autolink_color"]

/** A reader that parses no inline text but what footnote references stand in: they number the footnotes. */
function createReader(options: SyntaxOptions) {
  const reader = new MarkdownReader(options)
  const {md} = reader
  md.core.ruler.disable(unneededRules, true)
  md.core.ruler.at("inline", ({tokens, env}) => {
    for (const token of tokens)
      if (token.type === "inline" && token.content.includes("[^"))
        md.inline.parse(token.content, md, env, (token.children = []))
  })
  return reader
}

const imageParsers = [false, true].map(math =>
  parser.configure([{remove: ["SetextHeading", "IndentedCode"]}, frontMatterSyntax, math ? MathFence : []]),
) as [typeof parser, typeof parser]

function findImages(text: string, math: boolean): IndexedBlock[] {
  const images: IndexedBlock[] = []
  imageParsers[math ? 1 : 0].parse(text).iterate({
    enter({name, from, to}) {
      if (name !== "Image") return
      const spansLines = text.slice(from, to).includes("\n")
      images.push({from, to, type: spansLines ? "multiline_image" : "image", tokens: []})
    },
  })
  return images
}

const replaceable = new Set<string>(["front_matter", "table", "fence", "html_block", "math"])
const loneLink = /^\[[^\]]+\]\(.+\)$/

/** The last reader: setting one up at every key would cost more than the text. */
let current: {options: SyntaxOptions; key: string; reader: MarkdownReader} | undefined

function readerFor(options: SyntaxOptions) {
  if (current?.options === options) return current.reader
  // In a worker, equal options come as another object with every message.
  const key = JSON.stringify(options)
  current = {options, key, reader: current?.key === key ? current.reader : createReader(options)}
  return current.reader
}

/** The top-level blocks of a text, without the tokens of what stands in their lines. */
export const readBlocks = (text: string, options: SyntaxOptions): MarkdownBlock[] =>
  readerFor(options).blocks(text)

export const readLinkReferences = (text: string, options: SyntaxOptions) =>
  readerFor(options).references(text)

/** The blocks, footnotes and link references of a text, for the parts of the editor that show them rendered. */
export function computeMarkdownIndex(text: string, options: SyntaxOptions): MarkdownIndex {
  const reader = readerFor(options)
  const enabled = (item: "wiki_links" | "math") => isSyntaxEnabled(options, "extended", item)

  function isIndexed({type, level, from, to}: MarkdownBlock) {
    if (level || replaceable.has(type)) return true
    if (type !== "paragraph") return false
    const source = text.slice(from, to)
    if (isTocMarker(source) || loneLink.test(source)) return true
    return enabled("wiki_links") && source.startsWith("![[") && wikiLinkAt(source, 0)?.to === source.length
  }

  const found = reader.blocks(text)
  const blocks = found.filter(isIndexed).map(
    ({tokens, type, ...block}): IndexedBlock => ({
      ...block,
      type: type as IndexedBlockType,
      tokens: [],
      heading: tokens.find(token => token.type === "inline")?.content,
    }),
  )
  blocks.push(...nestedBlocks(text, found))
  if (text.includes("![")) blocks.push(...findImages(text, enabled("math")))
  return {
    blocks: blocks.sort((a, b) => a.from - b.from),
    footnotes: reader.footnotes(text),
    references: reader.references(text),
  }
}
