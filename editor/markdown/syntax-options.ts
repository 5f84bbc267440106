import {type DiagramLanguage, diagrams} from "./diagrams"

/** The switches of the Markdown dialect: each group and each of its items can be off. */
export const syntaxFeatures = {
  extended: [
    "tables",
    "tasks",
    "strikethrough",
    "highlight",
    "scripts",
    "footnotes",
    "toc",
    "emoji",
    "math",
    "wiki_links",
  ],
  html: ["span", "font", "underline", "html_scripts", "html_tables"],
  special: Object.keys(diagrams) as DiagramLanguage[],
} as const

export type SyntaxGroup = keyof typeof syntaxFeatures
export type SyntaxItem<Group extends SyntaxGroup = SyntaxGroup> = (typeof syntaxFeatures)[Group][number]

/** A complete record of switches. An item is in force only while its group is enabled too. */
export type SyntaxOptions = {
  [Group in SyntaxGroup]: {enabled: boolean; items: Record<SyntaxItem<Group>, boolean>}
}

const asObject = (value: unknown) =>
  (typeof value === "object" && value !== null ? value : {}) as Record<string, unknown>

const asSwitch = (value: unknown) => (typeof value === "boolean" ? value : true)

/** Makes a complete record of anything: a stored one, a partial one, nothing. What it doesn't say is on. */
export function normalizeSyntaxOptions(value?: unknown): SyntaxOptions {
  const stored = asObject(value)
  const groups = Object.entries(syntaxFeatures).map(([name, items]) => {
    const group = asObject(stored[name])
    const storedItems = asObject(group.items)
    return [
      name,
      {
        enabled: asSwitch(group.enabled),
        items: Object.fromEntries(items.map(item => [item, asSwitch(storedItems[item])])),
      },
    ]
  })
  return Object.fromEntries(groups) as SyntaxOptions
}

export function isSyntaxEnabled<Group extends SyntaxGroup>(
  options: SyntaxOptions,
  group: Group,
  item: SyntaxItem<Group>,
): boolean {
  const {enabled, items} = options[group] as {enabled: boolean; items: Record<string, boolean>}
  return enabled && items[item] !== false
}

const mathLanguages = new Set(["latex", "katex", "tex", "math"])

/** Whether a fence of this language holds TeX math. */
export const isMathLanguage = (language: string) => mathLanguages.has(language.toLowerCase())

const isSpecialItem = (language: string): language is SyntaxItem<"special"> =>
  (syntaxFeatures.special as readonly string[]).includes(language)

/**
 * Whether fences of a language may render as a diagram or formula. Ordinary code languages always may.
 * @param language the first word of the fence's info string, in lower case
 */
export function isSpecialLanguageEnabled(options: SyntaxOptions, language: string): boolean {
  const item = isMathLanguage(language) ? "katex" : language
  return !isSpecialItem(item) || isSyntaxEnabled(options, "special", item)
}

const extendedCommands = new Map<string, SyntaxItem<"extended">>([
  ["table", "tables"],
  ["block.table", "tables"],
  ["todo", "tasks"],
  ["block.taskList", "tasks"],
  ["mathblock", "math"],
  ["inline.math", "math"],
  ["block.math", "math"],
  ["inline.strike", "strikethrough"],
  ["inline.highlight", "highlight"],
])

const htmlCommands = new Map<string, SyntaxItem<"html">>([
  ["html-table", "html_tables"],
  ["inline.underline", "underline"],
])

const drawingPrefix = "drawing-"

/** Whether the syntax that a command writes is in force. Commands that need no switched syntax always are. */
export function isCommandEnabled(options: SyntaxOptions, command: string): boolean {
  const extended = extendedCommands.get(command)
  if (extended) return isSyntaxEnabled(options, "extended", extended)
  const html = htmlCommands.get(command)
  if (html) return isSyntaxEnabled(options, "html", html)
  if (command.startsWith("plantuml")) return isSyntaxEnabled(options, "special", "plantuml")
  if (command.startsWith(drawingPrefix))
    return isSpecialLanguageEnabled(options, command.slice(drawingPrefix.length))
  return true
}

const inlineTags: Record<SyntaxItem<"html">, string> = {
  span: "span a abbr b big br cite code del dfn em i ins kbd mark q s samp small strike strong time var",
  font: "font",
  underline: "u",
  html_scripts: "sub sup",
  html_tables: "table",
}

const itemOfTag = new Map(
  Object.entries(inlineTags).flatMap(([item, tags]) =>
    tags.split(" ").map(tag => [tag, item as SyntaxItem<"html">] as const),
  ),
)

/** Whether an HTML tag may act as one. Tags that no item names follow the group's switch alone. */
export function isInlineHtmlTagAllowed(options: SyntaxOptions, tag: string): boolean {
  const item = itemOfTag.get(tag.toLowerCase())
  return item ? isSyntaxEnabled(options, "html", item) : options.html.enabled
}
