// The last choices, which all editors share.

const storageKey = "qzeditor.slash.recent"
const mostRecent = 3
const initial = ["drawing-mindmap", "todo", "table"]

function readRecent(): string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(storageKey) ?? "null")
    if (Array.isArray(stored)) return stored.filter(key => typeof key === "string")
  } catch {
    // Storage that can't be read or holds something else counts as none.
  }
  return initial
}

/** Puts a choice before the ones that show now. */
export function rememberChoice(key: string, shown: readonly string[]) {
  const keys = [...new Set([key, ...shown])].slice(0, mostRecent)
  try {
    localStorage.setItem(storageKey, JSON.stringify(keys))
  } catch {
    // The menu works without it.
  }
}

/** Those of the remembered keys that a menu can show. */
export const recentOf = <Entry extends {key: string}>(entries: readonly Entry[]): Entry[] =>
  [...new Set(readRecent())]
    .flatMap(key => entries.find(entry => entry.key === key) ?? [])
    .slice(0, mostRecent)
