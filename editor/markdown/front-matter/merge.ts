import {type Document, isCollection, isMap, isScalar, isSeq, type Node, type Pair} from "yaml"

/**
 * Puts a new value into an existing node, changing as little as it can: order, comments, quoting and anchors of what
 * stays are kept.
 * @returns the node to write: the existing one, or a new one where the kinds differ
 */
export function mergeYamlNode(existing: unknown, value: unknown, document: Document): Node {
  if (isMap(existing) && value instanceof Map) {
    const pairs = new Map(existing.items.map(pair => [isScalar(pair.key) ? pair.key.value : pair, pair]))
    existing.items = Array.from(value, ([key, child]) => {
      const pair: Pair = pairs.get(key) ?? document.createPair(key, undefined)
      pair.value = mergeYamlNode(pair.value, child, document)
      return pair
    })
    return existing
  }
  if (isSeq(existing) && Array.isArray(value)) {
    existing.items = value.map((child, index) => mergeYamlNode(existing.items[index], child, document))
    return existing
  }
  if (isScalar(existing) && (value === null || typeof value !== "object")) {
    existing.value = value
    // An unquoted text that gets a second line is written as a block of lines.
    if (existing.type === "PLAIN") existing.type = undefined
    return existing
  }
  const node = document.createNode(value) as Node
  // Lines of their own would not fit where the other value stood.
  if (isCollection(node)) node.flow = true
  if (isCollection(existing) || isScalar(existing)) {
    node.comment = existing.comment
    node.commentBefore = existing.commentBefore
    node.spaceBefore = existing.spaceBefore
    if (isCollection(node) || isScalar(node)) node.anchor = existing.anchor
  }
  return node
}
