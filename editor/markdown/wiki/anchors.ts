import {decodeAddress} from "../../../packages/core"
import {anchorsOf} from "../heading-anchors"
import {headingSlug} from "../heading-slug"
import type {WikiDocument, WikiHeading} from "./document"

export type AnchorStatus = "resolved" | "unresolved" | "conflict"

/** What a fragment of a link leads to. */
interface AnchorResolution {
  status: AnchorStatus
  from: number
  to: number
}

const unresolved: AnchorResolution = {status: "unresolved", from: 0, to: 0}

const normalize = (text: string) => text.normalize("NFC").trim().replace(/\s+/g, " ").toLowerCase()

/** The forms in which links may write a heading's text. */
const formsOf = (text: string) => {
  const normalized = normalize(text)
  return [normalized, headingSlug(normalized)]
}

const setFirst = <Value>(map: Map<string, Value>, key: string, value: Value) => {
  if (!map.has(key)) map.set(key, value)
}

class AnchorIndex {
  private readonly headings = new Map<string, WikiHeading>()
  private readonly blocks = new Map<string, AnchorResolution>()

  constructor(private readonly document: WikiDocument) {
    const {headings, blocks} = document
    for (const heading of headings)
      for (const form of formsOf(heading.text)) setFirst(this.headings, form, heading)
    // What pages in the web call their headings: the last resort.
    const anchors = anchorsOf(headings.map(({text}) => text))
    for (const [index, heading] of headings.entries()) setFirst(this.headings, anchors[index]!, heading)
    for (const {id, from, to, conflict} of blocks)
      setFirst(this.blocks, id, {from, to, status: conflict ? "conflict" : "resolved"})
  }

  resolve(fragment: string): AnchorResolution {
    if (fragment.startsWith("^")) return this.blocks.get(fragment.slice(1)) ?? unresolved
    const parts = fragment.split("#").map(normalize)
    const heading = parts.length > 1 ? this.byPath(parts) : this.headings.get(parts[0]!)
    return heading ? {status: "resolved", from: heading.from, to: heading.end} : unresolved
  }

  private byPath(parts: string[]) {
    return this.document.headings.find(({path}) => {
      const last = path.slice(-parts.length)
      return last.length === parts.length && last.every((text, at) => formsOf(text).includes(parts[at]!))
    })
  }
}

const indexes = new WeakMap<WikiDocument, AnchorIndex>()

/**
 * Finds a heading ("#Setup"), a heading below another one ("#Guide#Setup") or a block ("#^id") of a document.
 * @param decode for fragments of Markdown links, which may be percent-encoded
 */
export function resolveWikiAnchor(document: WikiDocument, anchor: string, decode = false): AnchorResolution {
  let index = indexes.get(document)
  if (!index) indexes.set(document, (index = new AnchorIndex(document)))
  const fragment = anchor.replace(/^#/, "")
  return index.resolve(decode ? decodeAddress(fragment) : fragment)
}
