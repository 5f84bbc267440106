import {markdownLanguage} from "@codemirror/lang-markdown"
import {HighlightStyle, languageDataProp, type TagStyle} from "@codemirror/language"
import type {NodeType} from "@lezer/common"
import {tags as t} from "@lezer/highlight"

interface CodeColors {
  comment: string
  keyword: string
  string: string
  constant: string
  name: string
  type: string
  tag: string
  invalid: string
}

const light: CodeColors = {
  comment: "#6e7781",
  keyword: "#cf222e",
  string: "#0a3069",
  constant: "#0550ae",
  name: "#8250df",
  type: "#953800",
  tag: "#116329",
  invalid: "#82071e",
}

const dark: CodeColors = {
  comment: "#8b949e",
  keyword: "#ff7b72",
  string: "#a5d6ff",
  constant: "#79c0ff",
  name: "#d2a8ff",
  type: "#ffa657",
  tag: "#7ee787",
  invalid: "#ffa198",
}

const rules = (colors: CodeColors): TagStyle[] => [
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

const isNestedLanguage = (top: NodeType) => top.prop(languageDataProp) !== markdownLanguage.data

const forNestedCode = (colors: CodeColors) =>
  Object.assign(HighlightStyle.define(rules(colors)), {scope: isNestedLanguage})

/** Colours of code in fences; they leave the Markdown around it alone. */
export const codeTokenHighlightStyles = {light: forNestedCode(light), dark: forNestedCode(dark)}
