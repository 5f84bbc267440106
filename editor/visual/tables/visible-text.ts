import type {LanguageSupport} from "@codemirror/language"
import {readHtmlTag, wikiLinks} from "../../markdown"

/** For each character that a cell shows, where in the cell's source it stands. */
export type VisibleText = readonly number[]

interface Shown {
  from: number
  to: number
  /** The source's characters that show, or how many others stand for it. */
  as: {from: number; to: number} | number
}

/** The parts of a pipe cell's source that show as something else, or not at all. */
function replacedParts(source: string, {language}: LanguageSupport): Shown[] {
  const parts: Shown[] = wikiLinks(source).map(({from, to, raw, label}) => {
    const start = from + Math.max(0, raw.lastIndexOf(label))
    return {from, to, as: {from: start, to: start + label.length}}
  })
  language.parser.parse(source).iterate({
    enter({name, from, to, node}) {
      const isAddress =
        /^(?:URL|LinkTitle|LinkLabel)$/.test(name) && /^(?:Link|Image)$/.test(node.parent!.name)
      if (/Mark$|^HTMLTag$|^InlineMath$/.test(name) || isAddress) parts.push({from, to, as: 0})
      else if (name === "Escape") parts.push({from, to: from + 1, as: 0})
      else if (name === "Entity") parts.push({from, to, as: 1})
      else if (name === "Emoji") parts.push({from, to, as: 2})
    },
  })
  return parts.sort((a, b) => a.from - b.from || b.to - a.to)
}

function htmlParts(source: string): Shown[] {
  const parts: Shown[] = []
  for (let at = 0; at < source.length; ) {
    const tag = readHtmlTag(source, at)
    const reference = /^&(?:#\d+|#x[\da-f]+|[a-z][a-z\d]*);/i.exec(source.slice(at, at + 32))?.[0]
    const end = tag?.end ?? at + (reference?.length ?? 1)
    if (tag || reference) parts.push({from: at, to: end, as: tag ? 0 : 1})
    at = end
  }
  return parts
}

/** @param language of pipe cells; without it the source is HTML */
export function visibleText(source: string, language?: LanguageSupport): VisibleText {
  const offsets: number[] = []
  const show = (from: number, to: number) => {
    for (let at = from; at < to; at++) offsets.push(at)
  }
  let end = 0
  for (const {from, to, as} of language ? replacedParts(source, language) : htmlParts(source)) {
    if (from < end) continue
    show(end, from)
    if (typeof as === "number") for (let count = 0; count < as; count++) offsets.push(from)
    else show(as.from, as.to)
    end = to
  }
  show(end, source.length)
  return offsets
}
