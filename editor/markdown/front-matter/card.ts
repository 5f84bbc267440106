/*
 * Renders YAML front matter as an HTML string: a list with one row per property, a short note when
 * there are none, or the error above the source. Names, values and messages of failures pass
 * through escapeHtmlText on their way into the markup, because the helpers join strings as they
 * are.
 */
import {editorTexts, failureText} from "../../texts"
import {escapeHtmlText} from "../escape-html"
import {formatStructuredValue, tagList} from "./text"
import {isNumber, parseFrontMatter} from "./yaml"

const iconPaths = {
  tag: '<path d="M2.5 7.3V3.2c0-.4.3-.7.7-.7h4.1l6.2 6.2-4.8 4.8z"/><circle cx="5.4" cy="5.4" r=".9"/>',
  number: '<path d="M6.2 2.5 4.8 13.5M11.2 2.5 9.8 13.5M3 5.8h10.5M2.5 10.2H13"/>',
  text: '<path d="M2.5 4h11M2.5 8h11M2.5 12h7"/>',
}

/**
 * The name decides before the value: "tags" gets the tag icon even when it holds a number.
 */
const icon = (name: string, value: unknown) => {
  const kind = name === "tags" ? "tag" : isNumber(value) ? "number" : "text"
  return (
    '<svg class="qz-front-matter-type" viewBox="0 0 16 16" fill="none" stroke="currentColor" ' +
    `stroke-width="1.2" aria-hidden="true">${iconPaths[kind]}</svg>`
  )
}

/**
 * Inserts text as HTML, so callers escape it first; renderValue also passes finished spans through
 * here.
 */
const span = (className: string, text: string) => `<span class="${className}">${text}</span>`

/**
 * Without digits for a name, undefined brings in the default, String(value). Given digits are
 * shown instead, so a number can keep a spelling such as 1.10, which String would shorten to 1.1.
 */
function renderValue(name: string, value: unknown, digits = String(value)): string {
  const tags = tagList(name, value)
  // Has to come before the object case, or a list of tags would be shown as structured text. An
  // empty list is still truthy and gets "[]".
  if (tags) {
    const items = tags.map(tag => span("qz-front-matter-tag", escapeHtmlText(tag))).join("")
    return span("qz-front-matter-tags", items || span("qz-front-matter-empty", "[]"))
  }
  // typeof null is "object" too; null is kept out here and appears below as the word "null" with
  // the empty style.
  if (typeof value === "object" && value !== null)
    return `<pre class="qz-front-matter-json"><code>${escapeHtmlText(formatStructuredValue(value))}</code></pre>`
  const kind =
    typeof value === "boolean" ? " qz-front-matter-boolean" : value === null ? " qz-front-matter-empty" : ""
  return span(`qz-front-matter-value${kind}`, escapeHtmlText(value === "" ? '""' : digits))
}

/** The HTML of a card's body: the properties of YAML front matter, or what is wrong with it. */
export function renderFrontMatterProperties(yaml: string, english = false): string {
  const locale = english ? "en" : "zh-CN"
  const {invalid, empty} = editorTexts(locale).frontMatter
  const {values, digits, error} = parseFrontMatter(yaml)
  if (error !== undefined)
    return (
      `<p class="qz-front-matter-error" role="alert">${invalid}：${escapeHtmlText(failureText(error, locale))}</p>` +
      '<pre class="qz-front-matter-json qz-front-matter-invalid-source">' +
      `<code>${escapeHtmlText(yaml)}</code></pre>`
    )
  if (!values.size) return `<p class="qz-front-matter-empty">${empty}</p>`
  // Rows follow the map's insertion order, and the index counts them from 0.
  // editFrontMatterProperty likewise finds a property by its place, not by its name.
  const rows = Array.from(
    values,
    ([name, value], index) =>
      `<div class="qz-front-matter-row" data-property-index="${index}">` +
      `<dt data-front-matter-cell="key">${icon(name, value)}<span>${escapeHtmlText(name)}</span></dt>` +
      `<dd data-front-matter-cell="value">${renderValue(name, value, digits?.get(name))}</dd></div>`,
  )
  return `<dl class="qz-front-matter-properties">${rows.join("")}</dl>`
}
