import type {IndexedBlock, IndexedBlockType, MarkdownIndex} from "./records"

const types: readonly IndexedBlockType[] = [
  "heading",
  "front_matter",
  "table",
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
 * An index on its way between threads. A long note has tens of thousands of blocks; taken over as objects they would
 * hold the page up.
 */
export interface PackedIndex extends Omit<MarkdownIndex, "blocks"> {
  numbers: Int32Array<ArrayBuffer>
  /** The blocks' texts, one after the other. */
  texts: string
}

export function packIndex({blocks, ...rest}: MarkdownIndex): PackedIndex {
  const numbers = new Int32Array(blocks.length * fields)
  const texts: string[] = []
  blocks.forEach(({from, to, type, level = 0, language, content, heading}, index) => {
    const lengths = [language, content, heading].map(text => {
      if (text !== undefined) texts.push(text)
      return text?.length ?? -1
    })
    numbers.set([from, to, types.indexOf(type), level, ...lengths], index * fields)
  })
  return {...rest, numbers, texts: texts.join("")}
}

export function unpackIndex({numbers, texts, ...rest}: PackedIndex): MarkdownIndex {
  const blocks: IndexedBlock[] = []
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
  return {...rest, blocks}
}
