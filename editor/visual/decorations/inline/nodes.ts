// What each kind of syntax node looks like. A rule answers whether the node's children are looked at too.
import type {SyntaxNode, SyntaxNodeRef} from "@lezer/common"
import {tagsWithoutText} from "../../../markdown"
import {
  headingLevel,
  inlineContentRanges,
  isFrontMatterPending,
  isOneLineFence,
  isPendingRuleLine,
  type TextRange,
} from "../../../syntax"
import {editorTexts} from "../../../texts"
import {CollapsedHeadingControl, headingFoldAfter} from "../../folding"
import {InlineHtmlWidget} from "../../widgets/inline-html"
import {RuleWidget} from "../../widgets/rule"
import {TaskCheckboxWidget} from "../../widgets/task-checkbox"
import {decorateCode} from "./code-lines"
import {isTagAllowed} from "./html-elements"
import {decorateAddress, decorateImageSource, decorateLink} from "./links"
import {decorateMark} from "./marks"
import {decorateFormula} from "./math"
import {type InlinePass, markdownOnly} from "./pass"

/**
 * The answer goes straight back to the tree's iterate: false skips the node's children, while true
 * and undefined let them be visited. The range is the visible range being walked, which may hold
 * only part of the node.
 */
type NodeRule = (pass: InlinePass, node: SyntaxNode, range: TextRange) => boolean | undefined

/** A rule whose node needs no look inside. */
const whole =
  (decorate: (pass: InlinePass, node: SyntaxNode, range: TextRange) => void): NodeRule =>
  (pass, node, range) => {
    decorate(pass, node, range)
    return false
  }

/**
 * Marks the content without its delimiters, clipped to the visible range, and lets the children be
 * visited so that nested formats and the marks themselves are decorated.
 */
const format =
  (className: string): NodeRule =>
  (pass, node, range) => {
    // Inclusive, so that it holds for a widget that is all of its content.
    for (const {from, to} of inlineContentRanges(node))
      pass.list.mark(Math.max(from, range.from), Math.min(to, range.to), {class: className, inclusive: true})
    return true
  }

const heading: NodeRule = ({editor, state, list}, node) => {
  const level = headingLevel(node)
  list.line(node.from, {
    class: `qz-heading qz-heading-${level}`,
    role: "heading",
    "aria-level": String(level),
  })
  // A fold begins at the end of the heading's last line, which for a Setext heading is the line of
  // its underline. The control goes to the start of the first line instead, ahead of anything that
  // stands before the heading there.
  if (headingFoldAfter(state, state.doc.lineAt(node.to).to)) {
    const start = state.doc.lineAt(node.from).from
    list.widget(start, new CollapsedHeadingControl(editor.preferences.locale), -1, {qzEcho: true})
  }
  return true
}

const code = whole((pass, node, range) => {
  if (isOneLineFence(pass.state, node)) return
  // Clipped because code may be far longer than the screen: a block from 1000 to 9000 seen in a
  // range from 2000 to 3000 is marked for just that stretch.
  const [from, to] = [Math.max(node.from, range.from), Math.min(node.to, range.to)]
  pass.list.mark(from, to, {class: "qz-code"})
  decorateCode(pass, node, range)
})

function lineBreak({editor, list}: InlinePass, from: number, tag: string) {
  const widget = new InlineHtmlWidget(editor, tag, tag.length, {markdown: true})
  list.replace({from, to: from + tag.length, widget})
}

const lineBreakTag = /^<br\b[^>]*>$/i
const lineBreakLines = /^(?:\s*(?:<br\s*\/?>[ \t]*)+(?:\n|$))+$/i

function lineBreaks(pass: InlinePass, {from, to}: TextRange) {
  // Goes by the pass's lines, so breaks on lines that a block replaces get no widget.
  for (const line of pass.lines)
    if (line.to > from && line.from <= to)
      for (const {0: tag, index} of line.text.matchAll(/<br\s*\/?>/gi))
        lineBreak(pass, line.from + index, tag)
}

/** HTML blocks stay source, but for those that only make room, or stand around other blocks. */
const htmlBlock = whole((pass, node) => {
  const {state, tests, list} = pass
  const {from, to} = node
  // The block counts as mere line breaks if its first 1024 characters hold nothing but br tags and
  // blanks, which bounds the work on long blocks. Otherwise only a top-level block away from the
  // caret has its tags hidden, and only where tagsWithoutText answers some.
  if (lineBreakLines.test(state.sliceDoc(from, Math.min(to, from + 1024)))) {
    if (isTagAllowed(pass, "br")) lineBreaks(pass, node)
  } else if (
    pass.editor.syntaxOptions.html.enabled &&
    node.parent?.name === "Document" &&
    !tests.caretAt(from, to) &&
    !tests.inSource(from, to)
  )
    for (const tag of tagsWithoutText(pass.text(node)) ?? []) list.hide(from + tag.from, from + tag.to)
})

const htmlTag = whole((pass, node) => {
  const tag = pass.text(node)
  if (lineBreakTag.test(tag) && isTagAllowed(pass, "br")) lineBreak(pass, node.from, tag)
})

const comment = whole(({list}, {from, to}) => list.mark(from, to, {class: "qz-comment"}))

const escapedCharacter = whole((pass, {from, to}) =>
  pass.list.hideOrMark(pass.tests.caretAt(from, to) || pass.isActive(from, to), from, from + 1),
)

const hardBreak = whole(({state, list}, {from}) => list.hide(from, state.doc.lineAt(from).to))

/** Whether an address stands in the text of a link or image, and not where that leads. */
function isLinkText(pass: InlinePass, address: SyntaxNode) {
  // Climbs until the node is a direct child of the link or image. If that took a step, the address
  // is nested in the text. If not, the sibling before it tells: in "[a](b)" a "(" precedes b, so b
  // is the destination.
  for (let node = address; node.parent; node = node.parent)
    if (node.parent.name === "Link" || node.parent.name === "Image")
      return node !== address || !node.prevSibling || pass.text(node.prevSibling) !== "("
  return false
}

/** Addresses, titles and labels belong to their link; elsewhere an address is a link itself. */
const linkDetail = whole((pass, node) => {
  const {parent} = node
  // An address in a link's text is left alone, as decorateLink already marks that text with the
  // link's own target.
  if (!parent || (node.name === "URL" && isLinkText(pass, node))) return
  if (parent.name === "Link" || parent.name === "Image") {
    const shown = pass.isRevealed(parent) || pass.tests.inSource(parent.from, parent.to)
    pass.list.hideOrMark(shown, node.from, node.to)
  } else if (node.name === "URL") decorateAddress(pass, node)
})

const taskMarker = whole((pass, node) => {
  if (!pass.enabled("tasks")) return
  const {editor, list} = pass
  const widget = new TaskCheckboxWidget(editor, /x/i.test(pass.text(node)), editor.isReadOnly())
  list.replace({from: node.from, to: node.to, widget})
})

const emoji = whole((pass, node) => {
  const {from, to} = node
  // Stays as typed while it is touched or within an active construct, so that it can be edited.
  if (!pass.enabled("emoji") || pass.tests.touched(from, to) || pass.isActive(from, to)) return
  const text = pass.text(node)
  const html = pass.cache.inlineHtml(text)
  // Unchanged text means there is no emoji of that name, and the source stays.
  if (html === text) return
  pass.list.replace({from, to, widget: new InlineHtmlWidget(pass.editor, html, to - from)})
  pass.list.glue(from, to)
})

const horizontalRule = whole((pass, {from, to}) => {
  const {editor, state, tests, list} = pass
  if (tests.inSource(from, to) || isPendingRuleLine(state, from)) return
  // Dashes on the first line may open front matter that isn't closed yet, so they are not drawn as
  // a rule.
  if (state.doc.lineAt(from).number === 1 && isFrontMatterPending(state)) return
  const {rule} = editorTexts(editor.preferences.locale).surface
  list.replace({from, to, widget: new RuleWidget(to - from, tests.touched(from, to), rule)})
})

const mark = whole(decorateMark)

/**
 * Keyed by the parser's node names. A node without an entry gets no decoration itself, but its
 * children are still visited.
 */
const rules: Readonly<Record<string, NodeRule>> = {
  StrongEmphasis: format("qz-strong"),
  Emphasis: format("qz-em"),
  Strikethrough: format("qz-strike"),
  Highlight: format("qz-highlight"),
  Subscript: format("qz-sub"),
  Superscript: format("qz-sup"),
  InlineCode: format("qz-inline-code"),
  InlineMath: whole(decorateFormula),
  FencedCode: code,
  CodeBlock: code,
  Link: decorateLink,
  Image: whole(decorateImageSource),
  URL: linkDetail,
  LinkTitle: linkDetail,
  LinkLabel: linkDetail,
  HTMLBlock: htmlBlock,
  HTMLTag: htmlTag,
  Comment: comment,
  HardBreak: hardBreak,
  Escape: escapedCharacter,
  TaskMarker: taskMarker,
  Emoji: emoji,
  HorizontalRule: horizontalRule,
  ...Object.fromEntries([1, 2, 3, 4, 5, 6].map(level => [`ATXHeading${level}`, heading])),
  SetextHeading1: heading,
  SetextHeading2: heading,
  ...Object.fromEntries(
    [
      "Header",
      "Emphasis",
      "Strikethrough",
      "Code",
      "Subscript",
      "Superscript",
      "Highlight",
      "Quote",
      "List",
      "Link",
    ].map(name => [`${name}Mark`, mark]),
  ),
}

/** Decorates the nodes of every visible range, each node once. */
export function decorateNodes(pass: InlinePass) {
  const alerts = [...pass.layout.alerts.values()]
  // End of the last range walked. A node that spans two ranges is met in both: after a range up to
  // 50, one that starts at 40 is not decorated again, though its children are visited. This needs
  // ranges in ascending order; -1 lets a node at 0 through.
  let doneUpTo = -1
  for (const range of pass.ranges) {
    const enter = ({name, from, to, node}: SyntaxNodeRef) => {
      const rule = rules[name]
      if (from === to) return
      // Here the children are skipped as well, since a widget or an earlier step already accounts
      // for the whole stretch.
      if (pass.isCovered(from, to) || pass.isClaimed(from, to)) return false
      // Code is decorated line by line, and may have more of them in this range.
      if (!rule || (from <= doneUpTo && rule !== code)) return
      // Alert heads were marked or hidden when the lines were laid out, so nothing inside them is
      // decorated a second time.
      if (alerts.some(alert => alert.from <= from && alert.to >= to)) return false
      return rule(pass, node, range)
    }
    pass.tree.iterate({...range, mode: markdownOnly, enter})
    doneUpTo = range.to
  }
}
