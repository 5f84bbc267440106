import {abortedByInput} from "../until-input"

/** Where the scrolling areas of the editor page stand, by their selector. */
type ScrollRecord = Record<string, {top: number; left: number}>

const scrollingAreas = [".markdown-wysiwyg", ".markdown-source"]

/** How long a restored position is defended against late layout, in milliseconds. */
const MAX_RESTORE = 2000
const STEP = 16

/** The element that really scrolls an area: its editor's scroller, when that is taller than its box. */
function scrollElement(selector: string): Element | undefined {
  const area = document.querySelector(selector)
  if (!area) return undefined
  const scrollers = [area, ...area.querySelectorAll(".cm-scroller")]
  return (
    scrollers.find(element => element.scrollHeight > element.clientHeight + 1 && element.clientHeight > 0) ??
    area
  )
}

export function captureScroll(): ScrollRecord {
  const record: ScrollRecord = {}
  for (const selector of scrollingAreas) {
    const element = scrollElement(selector)
    if (element) record[selector] = {top: element.scrollTop, left: element.scrollLeft}
  }
  return record
}

/**
 * Puts the areas back and keeps them there while their content is still being laid out. The user's first input
 * ends it.
 * @param isCurrent whether the document is still the one shown
 */
export function restoreScroll(record: ScrollRecord, isCurrent: () => boolean): void {
  const input = abortedByInput()
  const end = performance.now() + MAX_RESTORE

  const pass = () => {
    if (input.signal.aborted || !isCurrent() || performance.now() > end) return input.abort()
    for (const selector of scrollingAreas) {
      const element = scrollElement(selector)
      const position = record[selector]
      if (element && position && Math.abs(element.scrollTop - position.top) > 1)
        element.scrollTo({...position, behavior: "instant"})
    }
    setTimeout(pass, STEP)
  }
  pass()
}
