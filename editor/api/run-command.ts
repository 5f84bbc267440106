import {createFormatCommand, runCellCommand} from "../commands"
import type {EditorWith, InsertionTarget, MenuOwner} from "../context"
import {isCommandEnabled} from "../markdown"
import {type LinkKind, openLinkDialog} from "../menus"
import {focusedTable} from "../visual"
import {editorRegistry} from "./registry"

/** Commands that ask for an address. */
const linkDialogs: Readonly<Record<string, LinkKind>> = {"inline.link": "link", "inline.image": "image"}

type CommandOwner = MenuOwner & InsertionTarget & EditorWith<"syntaxOptions">

/** Runs a format command where the user writes: in the text, a table's cell, or the line below the last block. */
export function runCommand(editor: CommandOwner, id: string): boolean {
  const {view} = editor
  if (!isCommandEnabled(editor.syntaxOptions, id)) return false
  const table = focusedTable(view)
  if (table && !(table.open && linkDialogs[id])) return runCellCommand(table, id)
  const tail = view.dom.ownerDocument.activeElement?.closest(".qz-tail-editor")
  if (tail && tail !== view.dom && view.dom.contains(tail)) {
    const nested = editorRegistry.byRoot.get(tail)
    if (nested) return nested.runCommand(id)
  }
  const dialog = linkDialogs[id]
  if (dialog) openLinkDialog(editor, dialog)
  return dialog !== undefined || createFormatCommand(id)(view)
}
