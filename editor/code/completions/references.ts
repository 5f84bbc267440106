// Files behind "[[" and "](", and what can be linked to in them behind "#".
import {
  type Completion,
  type CompletionContext,
  type CompletionResult,
  pickedCompletion,
} from "@codemirror/autocomplete"
import type {EditorView} from "@codemirror/view"
import {beginningOf, toForwardSlashes} from "../../../packages/core"
import type {EditorWith, LinkSource} from "../../context"
import {parseWikiDocument} from "../../markdown"
import {linkDestination} from "../../markdown/destination"
import {headingAnchors} from "../../markdown/heading-anchors"
import type {WikiDocument} from "../../markdown/wiki/document"
import {referenceCache} from "../../references"
import {type LinkTarget, linkTargetContext} from "./targets"

const mostOptions = 50
const longestDetail = 100

interface Suggestion {
  label: string
  detail: string
  /** What the link says. */
  insert: string
}

/** Puts a suggestion in place of the target that it was made for, if the caret still stands in that. */
const applySuggestion =
  (editor: EditorWith<"documentId" | "isReadOnly">, target: LinkTarget, start: number, insert: string) =>
  (view: EditorView, completion: Completion) => {
    const {documentId} = editor
    const current = linkTargetContext(view.state, view.state.selection.main.head)
    if (editor.isReadOnly() || editor.documentId !== documentId) return
    if (current?.from !== target.from || current.syntax !== target.syntax) return
    const text = insert + current.closing
    view.dispatch({
      changes: {from: start, to: current.to, insert: text},
      selection: {anchor: start + text.length},
      annotations: pickedCompletion.of(completion),
      scrollIntoView: true,
      userEvent: "input.complete",
    })
  }

const escapeWikiPath = (path: string) => toForwardSlashes(path, "windows").replace(/[|\]]/g, "\\$&")

async function suggestFiles(
  {referenceOptions}: EditorWith<"referenceOptions">,
  {syntax, query}: LinkTarget,
  signal: AbortSignal,
): Promise<Suggestion[]> {
  const isWiki = syntax === "wiki"
  const files = await referenceOptions.onSuggestReferenceFiles?.(query, signal, isWiki ? "wiki" : undefined)
  return (files ?? [])
    .filter(({name, href}) => name && href && !/[\0\r\n]/.test(href))
    .map(({name, path, href}) => {
      const address = toForwardSlashes(href, "windows")
      const isBelow = isWiki && /^[^./].*\//.test(address)
      return {
        label: name,
        detail: path,
        insert: isWiki ? escapeWikiPath(isBelow ? `./${address}` : address) : linkDestination(address),
      }
    })
}

/** The text that a place is looked for in. */
async function readDocument(editor: LinkSource, {file = "", syntax}: LinkTarget, signal: AbortSignal) {
  if (!file) return editor.view.state.doc.toString()
  const found = await referenceCache(editor).load({target: file, syntax}, signal)
  return found?.kind === "markdown" ? found.content : undefined
}

/** Headings of a Markdown link have an address, those of a wiki link their text, below those around them. */
function suggestHeadings(document: WikiDocument, {syntax, query}: LinkTarget): Suggestion[] {
  if (syntax === "markdown")
    return headingAnchors(document).map(({title, level, anchor}) => ({
      label: title,
      detail: `H${level} · #${anchor}`,
      insert: anchor,
    }))
  const parents = query.slice(0, Math.max(0, query.lastIndexOf("#")))
  return document.headings
    .filter(({path}) => !parents || path.slice(0, -1).join("#") === parents)
    .map(({text, path}) => ({label: text, detail: path.join(" › "), insert: escapeWikiPath(text)}))
}

const suggestBlocks = ({blocks, content}: WikiDocument): Suggestion[] =>
  blocks
    .filter(({conflict}) => !conflict)
    .map(({id, from, to}) => ({
      label: `^${id}`,
      detail: beginningOf(content.slice(from, to), longestDetail),
      insert: `^${id}`,
    }))

async function suggestPlaces(editor: LinkSource, target: LinkTarget, signal: AbortSignal) {
  const text = await readDocument(editor, target, signal)
  if (text === undefined) return []
  const document = parseWikiDocument(text.replace(/^\ufeff/, ""))
  const isBlock = target.syntax === "wiki" && target.query.startsWith("^")
  const typed = target.query.slice(target.query.lastIndexOf("#") + 1).toLowerCase()
  const suggestions = isBlock ? suggestBlocks(document) : suggestHeadings(document, target)
  return suggestions.filter(
    ({label, insert}) => label.toLowerCase().includes(typed) || insert.toLowerCase().includes(typed),
  )
}

/** Completes links to files, headings and blocks. Answers at once where there is no link. */
export function completeReference(
  editor: LinkSource,
  context: CompletionContext,
): Promise<CompletionResult | null> | null {
  const {state, pos, explicit} = context
  const target = linkTargetContext(state, pos)
  const isUntyped = target?.file === undefined && target?.syntax === "markdown" && !target.query
  return target && (explicit || !isUntyped) ? suggest(editor, context, target) : null
}

async function suggest(
  editor: LinkSource,
  context: CompletionContext,
  target: LinkTarget,
): Promise<CompletionResult | null> {
  const {state, pos} = context
  const stop = new AbortController()
  context.addEventListener("abort", () => stop.abort(), {onDocChange: true})
  const {documentId} = editor
  try {
    const isPlace = target.file !== undefined
    const suggestions = await (isPlace ? suggestPlaces : suggestFiles)(editor, target, stop.signal)
    if (context.aborted || editor.documentId !== documentId || !suggestions.length) return null
    // The headings around the one that is typed stay.
    const start = target.from + (isPlace ? state.sliceDoc(target.from, pos).lastIndexOf("#") + 1 : 0)
    return {
      from: start,
      filter: false,
      options: suggestions.slice(0, mostOptions).map(({label, detail, insert}) => ({
        label,
        detail,
        type: isPlace ? "reference" : "file",
        apply: applySuggestion(editor, target, start, insert),
      })),
    }
  } catch {
    // What can't be looked up is typed by hand.
    return null
  }
}
