import type {FrontMatterValue} from "./yaml"

const isObject = (value: unknown): value is object => typeof value === "object" && value !== null

/** A value as indented JSON. A value inside itself becomes "[Circular]". */
export function formatStructuredValue(value: unknown, indent = "", parents: object[] = []): string {
  if (typeof value === "bigint") return String(value)
  if (!isObject(value)) return JSON.stringify(value) ?? "null"
  if (parents.includes(value)) return '"[Circular]"'
  const inner = `${indent}  `
  const format = (child: unknown) => formatStructuredValue(child, inner, [...parents, value])
  const isList = Array.isArray(value)
  const entries = isList
    ? value.map(format)
    : value instanceof Map
      ? Array.from(value, ([key, child]) => `${JSON.stringify(String(key))}: ${format(child)}`)
      : []
  const [open, close] = isList ? "[]" : "{}"
  return entries.length
    ? `${open}\n${entries.map(entry => inner + entry).join(",\n")}\n${indent}${close}`
    : `${open}${close}`
}

/** The tags of a property: one text, or a list of nothing but texts. */
export function tagList(name: string, value: unknown): string[] | undefined {
  if (name !== "tags") return
  if (typeof value === "string") return [value]
  if (Array.isArray(value) && value.every(tag => typeof tag === "string")) return value
}

/** The text that the user edits in place of a value. */
export function frontMatterValueText(name: string, value: FrontMatterValue): string {
  if (name === "tags" && value === null) return ""
  return tagList(name, value)?.join("\n") ?? (isObject(value) ? formatStructuredValue(value) : String(value))
}
