/*
 * Runs the renderer's `MarkdownReader` and the editor's parser over the same texts and compares
 * what they find. Both results are first brought into one form: blocks as "kind first-last" lines,
 * inline parts and list items as sorted lists of kinds. The large comparison goes through the
 * project's own samples and the CommonMark examples, and its mismatches must be exactly those
 * listed in `differences`. The smaller tests pin down tables, bare addresses, footnotes and raised
 * or lowered text.
 */
import type {Tree} from "@lezer/common"
import {tests as commonmark} from "commonmark-spec"
import {expect, it} from "vitest"
import {dialect} from "../../markdown/fixtures"
import {MarkdownReader} from "../../markdown/reader"
import {normalizeSyntaxOptions} from "../../markdown/syntax-options"
import type {Token} from "../../markdown/tokens"
import {markdownLanguage} from "./markdown-language"

// The renderer and the editor's syntax tree read the same texts. Here they are held against each other.

const options = normalizeSyntaxOptions()
/**
 * Takes the same options object as the parser below; with different switches, the two would differ
 * for reasons other than their rules.
 */
const reader = new MarkdownReader(options)
const {parser} = markdownLanguage(options).language

/** Where the two differ, and why that is as it should be. */
const differences: Record<string, string> = {
  "A paragraph that begins with a footnote reference shows it as text":
    "the tree has no footnotes; brackets are marked as such wherever they stand",
  Footnotes: "as above: the label of a definition right below another one is marked as well",
  "A footnote right below a text": "as above",
  "Marks in the text of a link":
    "a link within a link: the tree keeps both, so that both addresses are marked",
  "Math without an end is text": "while a formula is typed, the editor shows it as one already",
  "A line that is one picture is a block":
    "a picture ends no paragraph in the editor, where its line is still typed",
  "CommonMark 486": "an address that is still empty gets its colours already",
  "CommonMark 519": "as for the links within links above",
  "CommonMark 531": "a picture in a link without an address, which the renderer leaves as text",
  "CommonMark 568": "a link whose address holds blanks, which only the renderer takes",
}

/**
 * Nodes that are missing here, such as paragraphs, lists and quotes, are left out of the
 * comparison, as `blocksOfReader` does with its tokens. Three kinds of HTML node share one name
 * because the renderer has a single type for them.
 */
const kinds: Record<string, string> = {
  Table: "table",
  HTMLBlock: "html_block",
  CommentBlock: "html_block",
  ProcessingInstructionBlock: "html_block",
  FrontMatter: "front_matter",
  HorizontalRule: "hr",
  FencedCode: "fence",
}

const lineOf = (text: string, position: number) => text.slice(0, position).split("\n").length

function blocksOfTree(text: string, tree: Tree) {
  const found: string[] = []
  // Walks only the outermost blocks; what stands inside a quote or a list isn't compared here.
  for (let node = tree.topNode.firstChild; node; node = node.nextSibling) {
    // Formulas between "$$" are FencedCode nodes too, so only the text at their start tells them
    // from code.
    const isMath = node.name === "FencedCode" && text.startsWith("$$", node.from)
    const kind = node.name.startsWith("ATXHeading") ? "heading" : isMath ? "math" : kinds[node.name]
    if (kind) found.push(`${kind} ${lineOf(text, node.from)}-${lineOf(text, node.to)}`)
  }
  return found
}

/**
 * The pattern isn't anchored, so it drops each type that has one of these words anywhere in its
 * name.
 */
const blocksOfReader = (text: string) =>
  reader
    .blocks(text)
    .filter(({type}) => !/paragraph|list|quote/.test(type))
    .map(({type, from, to}) => `${type} ${lineOf(text, from)}-${lineOf(text, to)}`)

/**
 * Sorting drops the places: two readings count as equal when they hold the same kinds equally
 * often.
 */
function partsOfTree(text: string, tree: Tree) {
  const found: string[] = []
  tree.iterate({
    enter({name, node, from}) {
      const parent = node.parent?.name
      // Counts the address instead of the Link node, so that bare addresses are included. Those in
      // link definitions are skipped, as they show no link by themselves.
      if (name === "URL" && parent !== "LinkReference") found.push(parent === "Image" ? "image" : "link")
      // A footnote reference is a Link node without an address; "[^1](a)" has one and is counted
      // as a link above.
      if (name === "Link" && text.startsWith("[^", from) && !node.getChild("URL")) found.push("footnote")
      if (name === "InlineMath") found.push("math")
      if (name === "ListItem") found.push("item")
    },
  })
  return found.sort()
}

const partTokens: Record<string, string> = {
  link_open: "link",
  image: "image",
  qz_footnote_reference: "footnote",
  qz_math_inline: "math",
  list_item_open: "item",
}

/**
 * Token types without an entry add nothing themselves, but their children are still searched.
 */
const partsOfReader = (tokens: readonly Token[]): string[] =>
  tokens.flatMap(({type, children}) => [partTokens[type] ?? [], partsOfReader(children ?? [])].flat()).sort()

it("ends HTML in a quote with an empty line", () => {
  const text = "> <div>a</div>\n>\n> b\n>\n> <!-- c\n>\n> d -->\n> e"
  const names: string[] = []
  parser.parse(text).iterate({
    enter({name, from, to}) {
      if (/Block$|^Paragraph$/.test(name)) names.push(`${name} ${lineOf(text, from)}-${lineOf(text, to)}`)
    },
  })
  expect(names).toEqual(["HTMLBlock 1-1", "Paragraph 3-3", "CommentBlock 5-7", "Paragraph 8-8"])
})

it("finds the same blocks, items, links, pictures, footnotes and formulas as the renderer", () => {
  const texts = [
    ...dialect.map(({name, markdown}) => ({name, text: markdown})),
    ...commonmark.map(({number, markdown}) => ({
      name: `CommonMark ${number}`,
      text: markdown.replaceAll("→", "\t").replace(/\n$/, ""),
    })),
  ]
  const differing = texts.filter(({text}) => {
    const tree = parser.parse(text)
    const ofTree = [blocksOfTree(text, tree), partsOfTree(text, tree)]
    return (
      JSON.stringify(ofTree) !== JSON.stringify([blocksOfReader(text), partsOfReader(reader.parse(text))])
    )
  })
  // Compares in both directions: a new difference fails, and so does an entry in `differences`
  // whose text is read alike by now.
  expect(differing.map(({name}) => name).sort()).toEqual(Object.keys(differences).sort())
})

// Tables next to lists and quotes, rows that are indented too far, repeated delimiter rows and a
// wiki link with a bar. The renderer's result is the expected one.
it.each([
  "- item\n| a | b |\n| - | - |",
  "> quote\n| a | b |\n| - | - |",
  "> | a | b |\n> | - | - |\n| c | d |",
  "a | b\n| - | - |\n2. two",
  "a | b\n| - | - |\n-",
  "| a |\n| - |\n    further in",
  "use a | b:\n| a | b |\n| - | - |\n| - | - |",
  "see:\n| [[a|b]] | c |\n| - | - |",
])("begins and ends tables where the renderer does: %j", text =>
  expect(blocksOfTree(text, parser.parse(text))).toEqual(blocksOfReader(text)),
)

it("ends an address in the middle of a sentence where the renderer does", () => {
  const text =
    "访问https://a.org/路径，然后（见https://a.org/b(c)?d=1,2）继续。www.a.org/e。https://a.org/f“g” https://a.org/h. 地址:https://a.org/i https://a.org/\\<j> " +
    "http://localhost:3000/k https://a.org?l=m#n https://中文.com ~~https://a.org/o~~ *https://a.org/p_* ftp://a.org"
  const ofTree: string[] = []
  parser.parse(text).iterate({
    enter({name, from, to}) {
      if (name === "URL") ofTree.push(text.slice(from, to))
    },
  })
  // The first token opens the paragraph; the second holds its inline tokens as children.
  const [, paragraph] = reader.parse(text)
  // The token right behind an opening link holds the address as it is shown.
  const ofReader = paragraph!.children!.flatMap(({type}, index, all) =>
    type === "link_open" ? all[index + 1]!.content : [],
  )
  expect(ofTree).toEqual(ofReader)
  // Without a fixed count, two empty lists would pass as well.
  expect(ofTree).toHaveLength(13)
})

it("reads an address in a link's text as text", () => {
  const names: string[] = []
  parser
    .parse("[**https://a.org/b\\_c**](d)")
    .iterate({enter: ({name, from, to}) => void names.push(`${name} ${from}-${to}`)})
  // The escape at 18-20 lies inside what looks like an address, so finding it shows that the text
  // was read as ordinary text. The one URL left, at 25-26, is the target "d".
  expect(names).toEqual(expect.arrayContaining(["StrongEmphasis 1-23", "Escape 18-20"]))
  expect(names.filter(name => name.startsWith("URL"))).toEqual(["URL 25-26"])
})

/** The text between the marks of raised and lowered text. */
function scriptsOfTree(text: string) {
  const found: string[] = []
  parser.parse(text).iterate({
    enter({name, from, to}) {
      // Cuts one sign off either end and removes backslashes, since the renderer's text has none:
      // "^a\ b\^2^" becomes "a b^2".
      if (/^Su(?:b|per)script$/.test(name)) found.push(text.slice(from + 1, to - 1).replaceAll("\\", ""))
    },
  })
  return found
}

/**
 * Takes just the first token behind the opening one, which is enough for plain text between the
 * signs.
 */
const scriptsOfReader = (text: string) =>
  reader
    .parse(text)
    .flatMap(({children}) => children ?? [])
    .flatMap(({type}, index, all) => (/^su[bp]_open$/.test(type) ? all[index + 1]!.content : []))

// Both sides are held against a written result, so that a mistake they share is found too.
it.each([
  ["复杂度为O(n^2)，其中$x^2$表示平方", []],
  ["复杂度为O(n^2)，其中$(x+1)^2$表示平方", []],
  ["O(n^2)和$x^2$，O(m^2)和`a^b`，O(k^2)和**粗体**，x^2^", ["2"]],
  ["约~5元，原价~~8元~~，水是H~2~O", ["2"]],
  ["面积为x^2[^1]，见[[笔记#^段落]]", []],
  ["见[说明^1](a.md)，以及[上标^](a.md)^", []],
  [String.raw`x^a\ b\^2^`, ["a b^2"]],
])(
  "raises and lowers nothing but text, not the code, formulas and links between two signs: %s",
  (text, expected) => expect([scriptsOfTree(text), scriptsOfReader(text)]).toEqual([expected, expected]),
)

it("keeps a link right behind a footnote, and none around one", () => {
  const addresses = (text: string) => partsOfTree(text, parser.parse(text))
  for (const text of ["见[^1][链接](a.md)", "见[链接[^1]](a.md)"])
    expect(addresses(text)).toEqual(partsOfReader(reader.parse(text)))
})

it("takes two tildes for text where nothing is struck through", () => {
  const withoutStrikes = normalizeSyntaxOptions({extended: {items: {strikethrough: false}}})
  const tree = markdownLanguage(withoutStrikes).language.parser.parse("~~a~~ H~2~O")
  // The printed tree names nodes only: "~~a~~" leaves none, while "H~2~O" still gives a subscript
  // with its two marks.
  expect(String(tree)).toBe("Document(Paragraph(Subscript(SubscriptMark,SubscriptMark)))")
})
