import type {EditorState} from "@codemirror/state"
import {headingSlug} from "../../markdown"
import type {MarkdownIndex} from "../../markdown/block-index/records"
import type {TextRange} from "../../syntax"

/** A heading and everything below it, up to the next heading of its level or above. */
interface HeadingSection {
  /** Names the heading where folds are remembered. */
  key: string
  /** Start of the heading. */
  from: number
  bodyFrom: number
  end: number
  level: number
}

const sectionsOfIndex = new WeakMap<MarkdownIndex, ReadonlyMap<number, HeadingSection>>()

function findSections({blocks}: MarkdownIndex, length: number) {
  const sections = new Map<number, HeadingSection>()
  const open: HeadingSection[] = []
  const counts = new Map<string, number>()
  for (const {from, to, level, heading = ""} of blocks) {
    if (!level) continue
    while (open.length && open.at(-1)!.level >= level) open.pop()!.end = from
    const name = `heading:${level}:${headingSlug(heading)}`
    const count = counts.get(name) ?? 0
    counts.set(name, count + 1)
    const section = {key: `${name}:${count}`, from, bodyFrom: Math.min(length, to + 1), end: length, level}
    sections.set(from, section)
    open.push(section)
  }
  return sections
}

/** The sections of a document by the start of their headings. */
export function headingSections(index: MarkdownIndex, length: number): ReadonlyMap<number, HeadingSection> {
  let sections = sectionsOfIndex.get(index)
  if (!sections) sectionsOfIndex.set(index, (sections = findSections(index, length)))
  return sections
}

/**
 * The lines that folding a section hides: all below its heading, but for blank lines at the document's end, in which
 * the user goes on writing. Nothing when they are blank.
 */
export function foldableRange(
  {doc}: EditorState,
  {bodyFrom, end}: Pick<HeadingSection, "bodyFrom" | "end">,
): TextRange | undefined {
  const isLast = end === doc.length
  let last = doc.line(isLast ? doc.lines : doc.lineAt(end).number - 1)
  const {to} = last
  while (last.from > bodyFrom && !last.text.trim()) last = doc.line(last.number - 1)
  if (last.from < bodyFrom || !last.text.trim()) return
  return {from: bodyFrom, to: isLast ? last.to : to}
}
