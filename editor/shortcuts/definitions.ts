import {thisSystem} from "../../packages/core"

export interface ShortcutDefinition {
  id: string
  /** Chinese name; translated names belong to the application. */
  label: string
  group: "inline" | "block"
  /** In the editing framework's notation, for example "Shift-Mod-x". */
  defaultKey: string
}

const headings = [1, 2, 3, 4, 5, 6].map(
  (level): ShortcutDefinition => ({
    id: `block.heading${level}`,
    label: `标题 ${level}`,
    group: "block",
    defaultKey: `Mod-${level}`,
  }),
)

const quoteKey = thisSystem === "mac" ? "Shift-Mod-9" : "Shift-Mod-q"

/** The commands that have a key, in the order in which they are listed. */
export const markdownShortcutDefinitions: readonly ShortcutDefinition[] = [
  {id: "inline.bold", label: "加粗", group: "inline", defaultKey: "Mod-b"},
  {id: "inline.italic", label: "斜体", group: "inline", defaultKey: "Mod-i"},
  {id: "inline.underline", label: "下划线", group: "inline", defaultKey: "Mod-u"},
  {id: "inline.link", label: "链接", group: "inline", defaultKey: "Mod-k"},
  {id: "inline.image", label: "图片", group: "inline", defaultKey: "Shift-Mod-i"},
  {id: "block.paragraph", label: "正文", group: "block", defaultKey: "Mod-0"},
  ...headings,
  // On a Mac the other key logs the user out.
  {id: "block.blockquote", label: "块引用", group: "block", defaultKey: quoteKey},
  {id: "block.orderedList", label: "有序列表", group: "block", defaultKey: "Shift-Mod-7"},
  {id: "block.bulletList", label: "无序列表", group: "block", defaultKey: "Shift-Mod-8"},
  {id: "block.taskList", label: "任务列表", group: "block", defaultKey: "Shift-Mod-x"},
  {id: "block.code", label: "代码块", group: "block", defaultKey: "Shift-Mod-c"},
  {id: "block.table", label: "表格", group: "block", defaultKey: "Mod-t"},
  {id: "block.math", label: "数学公式块", group: "block", defaultKey: "Shift-Mod-m"},
]

/** A user's own keys by command id. An empty one takes the command's key away. */
export type ShortcutOverrides = Readonly<Record<string, string | null | undefined>>

/** The key of every command that has one, after the user's changes. */
export function getMarkdownShortcutBindings(overrides: ShortcutOverrides = {}): Record<string, string> {
  return Object.fromEntries(
    markdownShortcutDefinitions
      .map(({id, defaultKey}) => [id, (overrides[id] ?? defaultKey).trim()] as const)
      .filter(([, key]) => key),
  )
}
