import type {FileNode} from "../../stores"

const MAX_KEPT_CODE_HOSTS = 8
/** Of all editors but the active one. */
const MAX_KEPT_CODE_CHARACTERS = 4 * 1024 * 1024

/** The files whose editors stay: those that are still open, the active one last. */
export function keepFiles(
  kept: readonly FileNode[],
  active: FileNode | undefined,
  openedPaths: readonly string[],
): FileNode[] {
  const others = kept.filter(({path}) => path !== active?.path && openedPaths.includes(path))
  return active ? [...others, active] : others
}

/** Whether some editor has to make room. */
export function isOverLimit(
  kept: readonly FileNode[],
  active: FileNode | undefined,
  lengths: ReadonlyMap<string, number>,
): boolean {
  const others = kept.filter(({path}) => path !== active?.path)
  const characters = others.reduce((sum, {path}) => sum + (lengths.get(path) ?? 0), 0)
  return kept.length > MAX_KEPT_CODE_HOSTS || characters > MAX_KEPT_CODE_CHARACTERS
}
