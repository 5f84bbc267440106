import {isCollection, isMap, isNode, isScalar, type Node, stringify, type ToStringOptions} from "yaml"
import {errorFrom, failure} from "../../../packages/core"
import {mergeYamlNode} from "./merge"
import {tagList} from "./text"
import {type FrontMatterValue, isNumber, parseFrontMatter, problemIn, readYaml, yamlValue} from "./yaml"

/** A change of the YAML text. */
interface FrontMatterEdit {
  from: number
  to: number
  insert: string
}

const isText = (value: unknown) => typeof value === "string"

/** Reads YAML that the user typed into a value. */
function readTyped(text: string) {
  const document = readYaml(text)
  const error = problemIn(document)
  return {document, error, value: error ? null : yamlValue(document)}
}

function isJson(text: string) {
  try {
    JSON.parse(text)
    return true
  } catch {
    return false
  }
}

function readTags(text: string, current: FrontMatterValue): FrontMatterValue {
  if (text.trimStart().startsWith("[")) {
    const {value} = readTyped(text)
    if (!Array.isArray(value) || !value.every(isText)) throw failure("tagsExpected")
    return value
  }
  const tags = text
    .split("\n")
    .map(tag => tag.trim())
    .filter(Boolean)
  return isText(current) && tags.length === 1 ? tags[0]! : tags
}

/** The value that a typed text means; the kind of the current value decides how it is read. */
function readValue(name: string, current: FrontMatterValue, text: string): FrontMatterValue {
  if (name === "tags" && (current === null || tagList(name, current))) return readTags(text, current)
  if (isText(current)) return text
  if (current !== null && typeof current === "object") {
    if (!isJson(text)) throw failure("jsonExpected")
    const {error, value} = readTyped(text)
    if (error) throw errorFrom(error)
    return value
  }
  const {document, error, value} = readTyped(text)
  if (error || (current !== null && !isScalar(document.contents))) throw failure("scalarExpected")
  return value
}

/** A name as YAML. It has to stay on one line. */
const writeKey = (name: string) => (/[\r\n]/.test(name) ? JSON.stringify(name) : stringify(name).trimEnd())

function writeValue(node: Node, options: ToStringOptions): string {
  if (isCollection(node) && !node.flow && node.items.length) return stringify(node, options)
  // As the value of a key, since a text of several lines has to be indented below it.
  return stringify({key: node}, options).replace(/^key: ?/, "")
}

/** The line at an offset up to there. */
const lineBefore = (text: string, offset: number) =>
  text.slice(text.lastIndexOf("\n", offset - 1) + 1, offset)

function replaceValue(yaml: string, from: number, to: number, node: Node): string {
  const replaced = yaml.slice(from, to)
  const options = {lineWidth: 0, flowCollectionPadding: /^[[{] /.test(replaced)}
  const before = lineBefore(yaml, from)
  const written = writeValue(node, options).replace(/\n(?=[^\n])/g, `\n${/^[ \t]*/.exec(before)![0]}`)
  const isBlock = isCollection(node) && !node.flow && node.items.length > 0
  // What isn't a block of lines has to stand deeper than its key, or after its colon and a blank.
  const gap = before.endsWith(":") ? " " : before.trim() || isBlock ? "" : "  "
  const insert = gap + (replaced.endsWith("\n") ? written : written.replace(/\n$/, ""))
  return yaml[to] === "#" ? `${insert} ` : insert
}

/**
 * The change that gives one property another name or value and leaves the rest of the text as the user wrote it.
 * Throws an error with a message for the user when the text can't be taken.
 * @param index the property's place in the text, from 0
 */
export function editFrontMatterProperty(
  yaml: string,
  index: number,
  column: "key" | "value",
  text: string,
): FrontMatterEdit {
  const document = readYaml(yaml)
  if (document.errors.length || !isMap(document.contents)) throw failure("invalidYaml")
  const pair = document.contents.items[index]
  if (!pair || !isScalar(pair.key)) throw failure("propertyChanged")
  const target = pair[column]
  if (!isNode(target) || !target.range) throw failure("propertyOnlyInSource")
  const [from, to] = target.range

  let insert: string
  if (column === "key") {
    if (!text.trim()) throw failure("propertyWithoutName")
    insert = writeKey(text)
  } else {
    const name = String(pair.key.value)
    const current = (yamlValue(document) as Map<string, FrontMatterValue>).get(name) ?? null
    const value = readValue(name, current, text)
    const node = mergeYamlNode(target, value, document)
    // What stands before the value in the text stays there; so does a comment behind it on the same line.
    node.commentBefore = undefined
    node.spaceBefore = undefined
    if (!yaml.slice(from, to).endsWith("\n")) node.comment = undefined
    if (isCollection(node) || isScalar(node)) {
      node.anchor = undefined
      node.tag = undefined
    }
    insert = replaceValue(yaml, from, to, node)
    const typed = isNumber(value) ? readYaml(text).contents : null
    // "1.10" is a version and "007" a code: a number keeps the digits that were typed.
    if (isScalar(typed)) insert = insert.replace(/\S+/, () => typed.source!)
  }

  const {error} = parseFrontMatter(yaml.slice(0, from) + insert + yaml.slice(to))
  if (error !== undefined) throw errorFrom(error)
  return {from, to, insert}
}
