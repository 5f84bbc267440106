/** The one change that makes a text another one. */
export interface TextDifference {
  from: number
  to: number
  insert: string
}

const isLowSurrogate = (code: number) => code >= 0xdc00 && code < 0xe000

/**
 * The smallest change that turns one text into another; nothing when they are equal.
 * @param same whether the characters at two offsets, equal as such, really are the same
 */
export function textDifference(
  before: string,
  after: string,
  same: (inBefore: number, inAfter: number) => boolean = () => true,
): TextDifference | undefined {
  const shorter = Math.min(before.length, after.length)
  let from = 0
  while (from < shorter && before.charCodeAt(from) === after.charCodeAt(from) && same(from, from)) from++
  if (from === before.length && from === after.length) return
  if (from && (isLowSurrogate(before.charCodeAt(from)) || isLowSurrogate(after.charCodeAt(from)))) from--
  let to = before.length
  let end = after.length
  while (
    to > from &&
    end > from &&
    before.charCodeAt(to - 1) === after.charCodeAt(end - 1) &&
    same(to - 1, end - 1)
  ) {
    to--
    end--
  }
  if (to < before.length && isLowSurrogate(before.charCodeAt(to))) {
    to++
    end++
  }
  return {from, to, insert: after.slice(from, end)}
}
