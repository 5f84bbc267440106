import {textDifference} from "./difference"

interface Change {
  from: number
  to?: number
  insert?: string
}

/**
 * The changes that make a text another one, line by line: what stays of a line keeps its place in the undo history,
 * and every line break stays the one it was.
 * @param start where the text stands in its document
 */
export function lineChanges(before: string, after: string, start = 0): Change[] {
  const old = before.split("\n")
  const now = after.split("\n")
  const shorter = Math.min(old.length, now.length)
  let first = 0
  while (first < shorter && old[first] === now[first]) first++
  let last = 0
  while (last < shorter - first && old.at(-1 - last) === now.at(-1 - last)) last++

  const changes: Change[] = []
  let at = start + (first && old.slice(0, first).join("\n").length + 1)
  const paired = shorter - first - last
  for (let line = first; line < first + paired; line++) {
    const change = textDifference(old[line]!, now[line]!)
    if (change) changes.push({from: at + change.from, to: at + change.to, insert: change.insert})
    at += old[line]!.length + 1
  }
  const isEnd = first + paired === old.length
  const removed = old.slice(first + paired, old.length - last)
  const added = now.slice(first + paired, now.length - last)
  const withBreaks = (lines: readonly string[], isAtEnd: boolean) =>
    isAtEnd ? lines.map(line => `\n${line}`).join("") : lines.map(line => `${line}\n`).join("")
  if (added.length) changes.push({from: isEnd ? start + before.length : at, insert: withBreaks(added, isEnd)})
  if (removed.length) {
    const {length} = withBreaks(removed, true)
    const from = last ? at : at - 1
    changes.push({from, to: from + length})
  }
  return changes
}
