/** The one change that makes a text another one. */
interface TextDifference {
  from: number
  to: number
  insert: string
}

/** Characters that are compared at a time: one by one, those of long texts would take much longer. */
const STRIDE = 4096

const isLowSurrogate = (code: number) => code >= 0xdc00 && code < 0xe000

/**
 * The smallest change that turns one text into another; nothing when they are equal.
 * @param same whether the characters at two offsets, equal as such, really are the same
 */
export function textDifference(
  before: string,
  after: string,
  same?: (inBefore: number, inAfter: number) => boolean,
): TextDifference | undefined {
  const isSame = (inBefore: number, inAfter: number) =>
    before.charCodeAt(inBefore) === after.charCodeAt(inAfter) && (!same || same(inBefore, inAfter))
  const isSameStride = (inBefore: number, inAfter: number) =>
    !same && before.slice(inBefore, inBefore + STRIDE) === after.slice(inAfter, inAfter + STRIDE)
  const shorter = Math.min(before.length, after.length)
  let from = 0
  while (from + STRIDE <= shorter && isSameStride(from, from)) from += STRIDE
  while (from < shorter && isSame(from, from)) from++
  if (from === before.length && from === after.length) return
  if (from && (isLowSurrogate(before.charCodeAt(from)) || isLowSurrogate(after.charCodeAt(from)))) from--
  let to = before.length
  let end = after.length
  while (Math.min(to, end) - STRIDE >= from && isSameStride(to - STRIDE, end - STRIDE)) {
    to -= STRIDE
    end -= STRIDE
  }
  while (to > from && end > from && isSame(to - 1, end - 1)) {
    to--
    end--
  }
  if (to < before.length && isLowSurrogate(before.charCodeAt(to))) {
    to++
    end++
  }
  return {from, to, insert: after.slice(from, end)}
}
