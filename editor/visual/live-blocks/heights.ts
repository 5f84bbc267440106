import type {EditorContext} from "../../context"

const capacity = 1024
const heightsByEditor = new WeakMap<EditorContext, Map<string, number>>()

/** The height that the same content had when it was last seen in an editor. */
export const cachedWidgetHeight = (editor: EditorContext, key: string): number | undefined =>
  heightsByEditor.get(editor)?.get(key)

export function rememberWidgetHeight(editor: EditorContext, key: string, height: number) {
  const heights = heightsByEditor.get(editor) ?? new Map<string, number>()
  heightsByEditor.set(editor, heights)
  // What was seen last leaves last.
  heights.delete(key)
  heights.set(key, height)
  if (heights.size > capacity) heights.delete(heights.keys().next().value!)
}
