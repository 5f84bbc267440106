// What the slash menu offers.
import {MENU_ICONS} from "../../elements"
import type {EditorTexts} from "../../texts"
import type {MenuEntry} from "./grid-menu"
import {plantumlTemplates} from "./plantuml-templates"
import type {SlashMenuOption} from "./single-column-menu"

type SlashTexts = EditorTexts["slash"]

export const plantumlKey = (id: string) => `plantuml-${id}`

/** PlantUML's many templates: a server draws them, and a word like "math" or "diagram" rarely means one. */
export const isPlantuml = (key: string) => /^(?:drawing-)?plantuml\b/.test(key)

/** A top-level entry of the menu, with the keys of its children. */
interface SlashGroup {
  key: keyof SlashTexts["groups"]
  shortcut?: string
  svg: string
  children?: readonly (keyof SlashTexts["entries"])[]
}

const slashGroups: readonly SlashGroup[] = [
  {
    key: "references",
    shortcut: "/ref",
    svg: MENU_ICONS.codeblock,
    children: ["file-reference", "heading-reference"],
  },
  {key: "codeblock", shortcut: "/codeblock", svg: MENU_ICONS.codeblock},
  {key: "tables", shortcut: "/table", svg: MENU_ICONS.table, children: ["table", "html-table"]},
  {key: "todo", shortcut: "/todo", svg: MENU_ICONS.todo},
  {key: "plantuml", shortcut: "/plantuml", svg: MENU_ICONS.plantuml},
  {key: "mathblock", shortcut: "/mathblock", svg: MENU_ICONS.math},
  {
    key: "text-drawing",
    svg: MENU_ICONS.codeblock,
    children: [
      "drawing-katex",
      "drawing-abc",
      "drawing-mermaid",
      "drawing-mindmap",
      "drawing-plantuml",
      "drawing-graphviz",
      "drawing-flowchart",
      "drawing-echarts",
    ],
  },
]

/** Groups that are nothing without their children. */
const containers = new Set(["references", "tables", "plantuml", "text-drawing"])

/** Reached through the quick insertions; their rows would only repeat them. */
export const quickOnly = new Set(["codeblock", "todo"])

/** The menu's groups in a language, with what the syntax switches allow. */
export function slashOptions(
  texts: SlashTexts,
  isEnglish: boolean,
  isEnabled: (key: string) => boolean,
): SlashMenuOption[] {
  return slashGroups.flatMap(({key, shortcut = texts.diagramHint, svg, children = []}) => {
    const entries: MenuEntry[] =
      key === "plantuml"
        ? plantumlTemplates.map(({id, label, english}) => ({
            key: plantumlKey(id),
            label: isEnglish ? english : label,
          }))
        : children.map(child => ({key: child, label: texts.entries[child]}))
    const enabled = entries.filter(child => isEnabled(child.key))
    if (!isEnabled(key) || (containers.has(key) && !enabled.length)) return []
    return [{key, ...texts.groups[key], shortcut, svg, children: enabled}]
  })
}

const strokes = (path: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round"><path d="${path}"/></svg>`

export interface QuickInsertion extends MenuEntry {
  /** A glyph, where no line icon says it better. */
  symbol?: string
  icon?: string
}

/** The small buttons above the groups. */
export function quickInsertActions({quick}: SlashTexts): QuickInsertion[] {
  const headings = [1, 2, 3, 4, 5, 6].map(level => ({
    key: `block.heading${level}`,
    label: `${quick.heading} ${level}`,
    symbol: `H${level}`,
  }))
  return [
    ...headings,
    {
      key: "block.bulletList",
      label: quick.bulletList,
      icon: strokes("M9 6h11M9 12h11M9 18h11M4 6h.01M4 12h.01M4 18h.01"),
    },
    {
      key: "block.orderedList",
      label: quick.orderedList,
      icon: strokes("M10 6h10M10 12h10M10 18h10M4 4.5 5.5 4v4.5M4 8.5h3M4 14.5c.6-1 3-.8 2.6.7L4 19h3"),
    },
    {key: "todo", label: quick.todo, symbol: "☑"},
    {
      key: "inline.link",
      label: quick.link,
      icon: strokes(
        "M10 13.5a4.5 4.5 0 0 0 6.7.4l2.6-2.6a4.5 4.5 0 0 0-6.4-6.4l-1.4 1.5M14 10.5a4.5 4.5 0 0 0-6.7-.4l-2.6 2.6a4.5 4.5 0 0 0 6.4 6.4l1.4-1.5",
      ),
    },
    {key: "codeblock", label: quick.codeblock, symbol: "</>"},
    {
      key: "file-reference",
      label: quick.file,
      icon: strokes(
        "m20.5 11.2-8.6 8.6a5 5 0 0 1-7.1-7.1l8.6-8.6a3.4 3.4 0 0 1 4.8 4.8l-8.6 8.6a1.7 1.7 0 0 1-2.4-2.4l7.9-7.9",
      ),
    },
  ]
}

const slashSynonyms: Readonly<Record<string, string>> = {
  "file-reference": "file attachment reference 文件 附件 引用",
  "heading-reference": "heading title reference 标题 引用",
  codeblock: "code block 代码",
  todo: "todo task checklist 待办 任务",
  table: "table markdown 表格",
  "html-table": "table html 表格",
  mathblock: "math formula latex katex 公式 数学",
}

/** What the filter finds an entry by, in lower case. English words count in every language. */
export function searchText({key, label, desc}: SlashMenuOption, english: SlashTexts): string {
  const names: Readonly<Record<string, {label: string} | string>> = {...english.groups, ...english.entries}
  const name = names[key]
  const template = plantumlTemplates.find(({id}) => plantumlKey(id) === key)
  const words = [
    key,
    label,
    desc,
    slashSynonyms[key],
    typeof name === "string" ? name : name?.label,
    template?.english,
  ]
  return words.filter(Boolean).join(" ").toLowerCase()
}
