import {type Document, isAlias, isMap, isScalar, parseDocument, visit, type YAMLMap} from "yaml"
import {errorMessage, type FailureReport, failure, reportOf} from "../../../packages/core"

export type FrontMatterValue =
  string | number | bigint | boolean | null | FrontMatterValue[] | Map<string, FrontMatterValue>

interface FrontMatterProperties {
  /** In the order of the text; empty when it can't be read. */
  values: Map<string, FrontMatterValue>
  /** Digits of numbers as they stand in the text, by name, where the value alone would lose a zero: "1.10", "007". */
  digits?: Map<string, string>
  error?: FailureReport
}

/** Keys are texts as they are written, whole numbers keep every digit, and messages hold no piece of the source. */
const frontMatterYamlOptions = {
  version: "1.2",
  schema: "core",
  uniqueKeys: true,
  stringKeys: true,
  intAsBigInt: true,
  prettyErrors: false,
} as const

export const readYaml = (text: string) => parseDocument(text, frontMatterYamlOptions)

/** Whether an alias names nothing above it, which the reader only finds when it is asked for values. */
function hasLooseAlias(document: Document.Parsed): boolean {
  const anchors = new Set<string | undefined>()
  let isLoose = false
  visit(document, {
    Node(_key, node) {
      if (isAlias(node)) isLoose ||= !anchors.has(node.source)
      else anchors.add(node.anchor)
    },
  })
  return isLoose
}

/** What is wrong with a document: the first thing that a reader stumbles over. */
export function problemIn(document: Document.Parsed): FailureReport | undefined {
  const problem = document.errors[0] ?? document.warnings[0]
  if (problem) return {message: problem.message, key: problem.code}
  return hasLooseAlias(document) ? reportOf(failure("BAD_ALIAS")) : undefined
}

/** A document's value. Aliases that multiply beyond reason are an error. */
export const yamlValue = (document: Document.Parsed) =>
  document.toJS({mapAsMap: true, maxAliasCount: 100}) as FrontMatterValue

export const isNumber = (value: unknown) => typeof value === "number" || typeof value === "bigint"

function digitsIn({items}: YAMLMap): Map<string, string> | undefined {
  const digits = new Map<string, string>()
  for (const {key, value} of items)
    if (isScalar(key) && isScalar(value) && isNumber(value.value) && value.source !== String(value.value))
      if (/^[-+]?[\d.]+$/.test(value.source ?? "")) digits.set(String(key.value), value.source!)
  return digits.size ? digits : undefined
}

/** Reads the properties of YAML front matter. Never throws: what goes wrong comes back as `error`. */
export function parseFrontMatter(yaml: string): FrontMatterProperties {
  const failed = (error: FailureReport) => ({values: new Map(), error})
  try {
    const document = readYaml(yaml)
    const problem = problemIn(document)
    if (problem) return failed(problem)
    const {contents} = document
    const isBlank = isScalar(contents) && contents.value === null && !yaml.replace(/#.*/g, "").trim()
    if (!contents || isBlank) return {values: new Map()}
    if (!isMap(contents)) return failed(failure("propertiesExpected"))
    return {values: yamlValue(document) as Map<string, FrontMatterValue>, digits: digitsIn(contents)}
  } catch (error) {
    return failed({message: errorMessage(error), key: "IMPOSSIBLE"})
  }
}
