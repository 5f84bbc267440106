import type {EditorContext} from "../../context"
import {editorTexts} from "../../texts"
import {floatingHostOf} from "../floating"
import {menuEntries} from "./entries"
import {MenuStack} from "./menu-stack"
import {openPlace} from "./place"
import {createStyleRow} from "./style-row"

/** Opens the menu for a place in an editor. Answers the function that closes it. */
export function showContextMenu(editor: EditorContext, event: MouseEvent, onClose: () => void): () => void {
  const place = openPlace(editor, event)
  const menu = new MenuStack(floatingHostOf(editor), onClose)
  const {label} = editorTexts(editor.preferences.locale).contextMenu
  menu.openAt(place.x, place.y, menuEntries(place), label, createStyleRow(place, menu))
  return () => menu.close()
}
