// What the slash menu offers.
import {MENU_ICONS} from "../../elements"
import {type DiagramLanguage, diagrams} from "../../markdown"
import type {EditorTexts} from "../../texts"
import type {MenuEntry} from "./grid-menu"
import {
  drawing,
  fence,
  formatting,
  htmlTable,
  inserting,
  pipeTable,
  running,
  type SlashAction,
} from "./insertions"
import {plantumlTemplates} from "./plantuml-templates"

type SlashTexts = EditorTexts["slash"]

/** The key names it among the last choices. */
export interface SlashEntry extends MenuEntry {
  act: SlashAction
  /** Whoever searches sees it behind all others: a word like "math" or "diagram" rarely means one of these. */
  isRarelyMeant?: boolean
}

export interface SlashMenuOption extends MenuEntry {
  /** The second line. */
  desc: string
  /** A hint at the right. */
  shortcut: string
  /** SVG markup. */
  svg: string
  /** What its small button shows. */
  symbol?: string
  act?: SlashAction
  isRarelyMeant?: boolean
  /** Entries of a list of their own, in place of an action. */
  children?: readonly SlashEntry[]
}

const code = inserting(fence("text"))
const tasks = formatting("block.taskList")
const formula = inserting(fence("latex", diagrams.katex.sample))
const fileReference = running(editor => editor.insertReference("file"))
const headingReference = running(editor => editor.insertReference("heading"))

const drawings = (texts: SlashTexts): SlashEntry[] =>
  (Object.keys(diagrams) as DiagramLanguage[])
    .toSorted((a, b) => diagrams[a].menuPlace - diagrams[b].menuPlace)
    .map(language => ({
      key: `drawing-${language}`,
      label: texts.drawings[language],
      act: language === "katex" ? formula : drawing(language, diagrams[language].sample),
      isRarelyMeant: language === "plantuml",
    }))

const templates = (isEnglish: boolean): SlashEntry[] =>
  plantumlTemplates.map(({id, label, english, code}) => ({
    key: `plantuml-${id}`,
    label: isEnglish ? english : label,
    act: drawing("plantuml", code),
    isRarelyMeant: true,
  }))

/** The menu's groups in a language. Those with children are nothing without them. */
export function slashOptions(texts: SlashTexts, isEnglish: boolean): SlashMenuOption[] {
  const {groups, entries, diagramHint} = texts
  const {codeblock, table, todo, plantuml, math} = MENU_ICONS
  return [
    {
      key: "references",
      ...groups.references,
      shortcut: "/ref",
      svg: codeblock,
      children: [
        {key: "file-reference", label: entries["file-reference"], act: fileReference},
        {key: "heading-reference", label: entries["heading-reference"], act: headingReference},
      ],
    },
    {key: "codeblock", ...groups.codeblock, shortcut: "/codeblock", svg: codeblock, act: code},
    {
      key: "tables",
      ...groups.tables,
      shortcut: "/table",
      svg: table,
      children: [
        {key: "table", label: entries.table, act: inserting(pipeTable)},
        {key: "html-table", label: entries["html-table"], act: inserting(htmlTable)},
      ],
    },
    {key: "todo", ...groups.todo, shortcut: "/todo", svg: todo, act: tasks},
    {
      key: "plantuml",
      ...groups.plantuml,
      shortcut: "/plantuml",
      svg: plantuml,
      children: templates(isEnglish),
    },
    {key: "mathblock", ...groups.mathblock, shortcut: "/mathblock", svg: math, act: formula},
    {
      key: "text-drawing",
      ...groups["text-drawing"],
      shortcut: diagramHint,
      svg: codeblock,
      children: drawings(texts),
    },
  ]
}

/** Reached through the quick insertions; their rows would only repeat them. */
export const quickOnly = new Set(["codeblock", "todo"])

const strokes = (path: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round"><path d="${path}"/></svg>`

interface QuickInsertion extends SlashEntry {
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
    act: formatting(`block.heading${level}`),
  }))
  return [
    ...headings,
    {
      key: "block.bulletList",
      act: formatting("block.bulletList"),
      label: quick.bulletList,
      icon: strokes("M9 6h11M9 12h11M9 18h11M4 6h.01M4 12h.01M4 18h.01"),
    },
    {
      key: "block.orderedList",
      act: formatting("block.orderedList"),
      label: quick.orderedList,
      icon: strokes("M10 6h10M10 12h10M10 18h10M4 4.5 5.5 4v4.5M4 8.5h3M4 14.5c.6-1 3-.8 2.6.7L4 19h3"),
    },
    {key: "todo", label: quick.todo, symbol: "☑", act: tasks},
    {
      key: "inline.link",
      act: running(editor => editor.runCommand("inline.link")),
      label: quick.link,
      icon: strokes(
        "M10 13.5a4.5 4.5 0 0 0 6.7.4l2.6-2.6a4.5 4.5 0 0 0-6.4-6.4l-1.4 1.5M14 10.5a4.5 4.5 0 0 0-6.7-.4l-2.6 2.6a4.5 4.5 0 0 0 6.4 6.4l1.4-1.5",
      ),
    },
    {key: "codeblock", label: quick.codeblock, symbol: "</>", act: code},
    {
      key: "file-reference",
      act: fileReference,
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
  "drawing-flowchart": "流程图",
  "drawing-mermaid": "流程图 图表",
  "drawing-echarts": "图表",
}

/**
 * What the filter finds an entry by, in lower case.
 * @param english its label there: English words count in every language
 */
export const searchText = ({key, label, desc, symbol}: SlashMenuOption, english = "") =>
  [key, label, desc, symbol, slashSynonyms[key], english].filter(Boolean).join(" ").toLowerCase()
