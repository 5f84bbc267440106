import {emptyIndex, type IndexedBlock, type IndexedBlockType, type MarkdownIndex} from "./records"

const types: readonly IndexedBlockType[] = [
  "heading",
  "front_matter",
  "table",
  "nested_table",
  "nested_math",
  "nested_fence",
  "fence",
  "html_block",
  "math",
  "paragraph",
  "image",
  "multiline_image",
]

/** Numbers of each block: start, end, type, level, and the lengths of its three texts, or -1 where it has none. */
const fields = 7

/**
 * An index on its way between threads, as what has changed since the one before. A long note has tens of thousands of
 * blocks; taking all of them over at every edit would hold the page up.
 */
export interface PackedIndex extends Omit<MarkdownIndex, "blocks"> {
  /** How many blocks stay at the start and at the end, and how far the latter have moved. */
  first: number
  last: number
  shift: number
  /** The blocks between them. */
  numbers: Int32Array<ArrayBuffer>
  texts: string
}

const isSame = (a: IndexedBlock, b: IndexedBlock, shift: number) =>
  a.from + shift === b.from &&
  a.to + shift === b.to &&
  a.type === b.type &&
  a.level === b.level &&
  a.language === b.language &&
  a.content === b.content &&
  a.heading === b.heading

export function packIndex({blocks, ...rest}: MarkdownIndex, before = emptyIndex): PackedIndex {
  const old = before.blocks
  const shortest = Math.min(old.length, blocks.length)
  let first = 0
  while (first < shortest && isSame(old[first]!, blocks[first]!, 0)) first++
  const shift = shortest ? blocks.at(-1)!.from - old.at(-1)!.from : 0
  let last = 0
  while (last < shortest - first && isSame(old.at(-1 - last)!, blocks.at(-1 - last)!, shift)) last++

  const changed = blocks.slice(first, blocks.length - last)
  const numbers = new Int32Array(changed.length * fields)
  const texts: string[] = []
  changed.forEach(({from, to, type, level = 0, language, content, heading}, index) => {
    const lengths = [language, content, heading].map(text => {
      if (text !== undefined) texts.push(text)
      return text?.length ?? -1
    })
    numbers.set([from, to, types.indexOf(type), level, ...lengths], index * fields)
  })
  return {...rest, first, last, shift, numbers, texts: texts.join("")}
}

const move = (
  {from, to, type, tokens, level, language, content, heading}: IndexedBlock,
  shift: number,
): IndexedBlock => ({from: from + shift, to: to + shift, type, tokens, level, language, content, heading})

export function unpackIndex(
  {first, last, shift, numbers, texts, ...rest}: PackedIndex,
  before = emptyIndex,
): MarkdownIndex {
  const old = before.blocks
  const blocks = old.slice(0, first)
  const tokens: readonly never[] = []
  let read = 0
  const text = (length: number) => (length < 0 ? undefined : texts.slice(read, (read += length)))
  for (let at = 0; at < numbers.length; at += fields)
    blocks.push({
      from: numbers[at]!,
      to: numbers[at + 1]!,
      type: types[numbers[at + 2]!]!,
      tokens,
      level: numbers[at + 3] || undefined,
      language: text(numbers[at + 4]!),
      content: text(numbers[at + 5]!),
      heading: text(numbers[at + 6]!),
    })
  for (let index = old.length - last; index < old.length; index++)
    blocks.push(shift ? move(old[index]!, shift) : old[index]!)
  return {...rest, blocks}
}
