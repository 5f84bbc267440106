/*
 * Colours the tokens of code nested in Markdown, with one fixed pair of colours per group for
 * light and dark pages. `rules` assigns highlight tags to the groups, and the scope at the end
 * decides by a tree's top node whether they apply.
 */
import {markdownLanguage} from "@codemirror/lang-markdown"
import {HighlightStyle, languageDataProp, type TagStyle} from "@codemirror/language"
import type {NodeType} from "@lezer/common"
import {tags as t} from "@lezer/highlight"

/** On light and on dark pages. */
const colors = {
  comment: "light-dark(#6e7781, #8b949e)",
  keyword: "light-dark(#cf222e, #ff7b72)",
  string: "light-dark(#0a3069, #a5d6ff)",
  constant: "light-dark(#0550ae, #79c0ff)",
  name: "light-dark(#8250df, #d2a8ff)",
  type: "light-dark(#953800, #ffa657)",
  tag: "light-dark(#116329, #7ee787)",
  invalid: "light-dark(#82071e, #ffa198)",
}

/**
 * The more specific tag wins whatever the order: a function's property name takes `name`, a plain
 * one `constant`. Ordinary variables have no rule and keep the surrounding colour.
 */
const rules: TagStyle[] = [
  {tag: [t.comment, t.meta], color: colors.comment},
  {tag: [t.keyword, t.operatorKeyword, t.modifier, t.controlKeyword], color: colors.keyword},
  {tag: [t.string, t.special(t.string), t.regexp, t.attributeValue], color: colors.string},
  {
    tag: [t.number, t.bool, t.null, t.atom, t.constant(t.name), t.attributeName, t.propertyName],
    color: colors.constant,
  },
  {
    tag: [t.function(t.variableName), t.function(t.propertyName), t.macroName, t.labelName],
    color: colors.name,
  },
  {tag: [t.typeName, t.className, t.namespace, t.self, t.definition(t.typeName)], color: colors.type},
  {tag: [t.tagName, t.angleBracket], color: colors.tag},
  {tag: t.inserted, color: colors.tag},
  {tag: [t.deleted, t.invalid], color: colors.invalid},
  {tag: t.heading, color: colors.constant, fontWeight: "600"},
  {tag: t.strong, fontWeight: "600"},
  {tag: t.emphasis, fontStyle: "italic"},
]

/**
 * Compares the data facet, not the language object, so a Markdown language rebuilt around the same
 * facet still counts as Markdown. A top node without language data counts as nested.
 */
const isNestedLanguage = (top: NodeType) => top.prop(languageDataProp) !== markdownLanguage.data

/** Colours of code in fences; they leave the Markdown around it alone. */
export const codeTokenHighlightStyle = Object.assign(HighlightStyle.define(rules), {scope: isNestedLanguage})
