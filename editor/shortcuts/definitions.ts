import {thisSystem} from "../../packages/core"

interface ShortcutDefinition {
  id: string
  /** In the editing framework's notation, for example "Shift-Mod-x". */
  defaultKey: string
}

const headings = [1, 2, 3, 4, 5, 6].map(
  (level): ShortcutDefinition => ({
    id: `block.heading${level}`,
    defaultKey: `Mod-${level}`,
  }),
)

const quoteKey = thisSystem === "mac" ? "Shift-Mod-9" : "Shift-Mod-q"

/** The commands that have a key, in the order in which they are listed. */
export const markdownShortcutDefinitions: readonly ShortcutDefinition[] = [
  {id: "inline.bold", defaultKey: "Mod-b"},
  {id: "inline.italic", defaultKey: "Mod-i"},
  {id: "inline.underline", defaultKey: "Mod-u"},
  {id: "inline.link", defaultKey: "Mod-k"},
  {id: "inline.image", defaultKey: "Shift-Mod-i"},
  {id: "block.paragraph", defaultKey: "Mod-0"},
  ...headings,
  // On a Mac the other key logs the user out.
  {id: "block.blockquote", defaultKey: quoteKey},
  {id: "block.orderedList", defaultKey: "Shift-Mod-7"},
  {id: "block.bulletList", defaultKey: "Shift-Mod-8"},
  {id: "block.taskList", defaultKey: "Shift-Mod-x"},
  {id: "block.code", defaultKey: "Shift-Mod-c"},
  {id: "block.table", defaultKey: "Mod-t"},
  {id: "block.math", defaultKey: "Shift-Mod-m"},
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
