/*
 * Holds the rules that replace or extend Turndown's own for the program's dialect. Most wrap
 * content that is already converted; the rule for sources ignores it and writes what clipboard
 * preparation stored in an attribute. Numbering is the one state, held per call of listItem.
 */
import type TurndownService from "turndown"
import {sourceAttributes} from "./elements"

type Rule = TurndownService.Rule

const isElement = (node: Node, ...tags: string[]): node is HTMLElement => tags.includes(node.nodeName)

/** The numbers of a list's items, counted once for each list. */
function itemNumbers() {
  const lists = new WeakMap<Element, Map<Element, number>>()
  return (item: HTMLElement): number => {
    const list = item.parentElement!
    let numbers = lists.get(list)
    if (!numbers) {
      lists.set(list, (numbers = new Map()))
      // A start that isn't a number falls back to 1.
      const start = Number(list.getAttribute("start") ?? 1)
      let next = Number.isFinite(start) ? start : 1
      for (const child of list.children) {
        if (child.nodeName !== "LI") continue
        const value = child.getAttribute("value") ?? ""
        if (/^-?\d+$/.test(value)) next = Number(value)
        numbers.set(child, next++)
      }
    }
    return numbers.get(item) ?? 1
  }
}

function listItem(): Rule {
  const numberOf = itemNumbers()
  return {
    filter: "li",
    replacement(content, node) {
      const item = node as HTMLElement
      const marker = item.parentElement?.nodeName === "OL" ? `${numberOf(item)}. ` : "- "
      // Later lines are indented by the marker's width, four blanks for "10. ", so that they stay
      // in the item. Empty lines get none.
      const indented = content.trim().replace(/\n(?=[^\n])/g, `\n${" ".repeat(marker.length)}`)
      return `${marker}${indented}\n`
    },
  }
}

const list: Rule = {
  filter: ["ul", "ol"],
  replacement: content => `\n\n${content.trimEnd()}\n\n`,
}

const strike: Rule = {
  filter: node => isElement(node, "DEL", "S", "STRIKE"),
  replacement: content => `~~${content}~~`,
}

const highlight: Rule = {filter: "mark", replacement: content => `==${content}==`}

const checkbox: Rule = {
  filter: node => isElement(node, "INPUT") && node.getAttribute("type") === "checkbox",
  replacement(_content, node) {
    const box = (node as HTMLElement).hasAttribute("checked") ? "[x]" : "[ ]"
    // A blank that already follows the box in the page is not doubled.
    return /^\s/.test(node.nextSibling?.textContent ?? "") ? box : `${box} `
  },
}

const inlineHTML: Rule = {
  filter: ["u", "sub", "sup", "kbd"],
  replacement(content, node) {
    // The empty clone <sub></sub> is parted at "><" into "<sub" and "/sub>", which gives both tags
    // together with the attributes that were kept.
    const [opening, closing] = (node.cloneNode(false) as HTMLElement).outerHTML.split("><")
    return `${opening}>${content}<${closing}`
  },
}

const semanticSource: Rule = {
  filter: node =>
    [...sourceAttributes, "data-qz-footnote", "data-qz-definition-marker"].some(name =>
      node.hasAttribute(name),
    ),
  replacement(_content, node) {
    const element = node as HTMLElement
    // An HTML source comes before one for math or a wiki link. Without any of them, a footnote is
    // written from its tag and a definition marker from its text.
    const attribute = sourceAttributes.find(name => element.hasAttribute(name))
    const mark = element.hasAttribute("data-qz-footnote")
      ? `[${element.getAttribute("data-tag") ?? ""}]`
      : element.textContent
    const source = attribute ? element.getAttribute(attribute)! : mark
    return element.nodeName === "DIV" ? `\n\n${source.trim()}\n\n` : source
  },
}

/** What a page can hide is shown here, on lines of its own. */
const disclosure: Rule = {filter: ["details", "summary"], replacement: content => `\n\n${content}\n\n`}

/** How the program's Markdown writes elements, by rule name. Of two rules for an element the later one counts. */
export const conversionRules = (table: Rule): Record<string, Rule> => ({
  listItem: listItem(),
  list,
  strike,
  highlight,
  checkbox,
  table,
  inlineHTML,
  disclosure,
  semanticSource,
})
