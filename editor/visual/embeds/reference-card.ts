/*
 * Builds the card's elements: a header with icon, source button and tools, and an empty body that
 * the caller fills. It keeps no state and changes no document; each action is passed on to a
 * callback, except copying, which writes the source to the clipboard. A read-only card offers only
 * copying and opening.
 */
import {editorTexts} from "../../texts"
import {type CopyTool, createToolBar, type Tool} from "../blocks/tool-bar"
import {CODE_TOOL_ICONS as icons} from "../blocks/tool-icons"

interface ReferenceCardOptions {
  icon?: string
  /** The Markdown that the card stands for. */
  source: string
  isReadOnly: boolean
  locale?: string
  onEdit(): void
  onRemove(): void
  /** Left out where the file isn't the document's own. */
  onDeleteFile?(): void
  onOpen(): void
}

/** The frame around an embedded file: its source, with which it can be edited, and what can be done with it. */
export function createReferenceCard(options: ReferenceCardOptions) {
  const {icon = icons.page, source, isReadOnly, locale, onEdit, onRemove, onDeleteFile, onOpen} = options
  const {blockTools, references: texts} = editorTexts(locale)
  const root = document.createElement("div")
  root.className = "qz-reference-card"
  const header = document.createElement("div")
  header.className = "qz-reference-header"
  header.dataset.qzEditorUi = "true"
  const iconElement = document.createElement("span")
  iconElement.className = "qz-reference-icon"
  iconElement.innerHTML = icon
  const syntax = document.createElement("button")
  syntax.type = "button"
  syntax.className = "qz-reference-syntax"
  syntax.textContent = source
  // A disabled button gets no clicks, so `onEdit` can't be reached from a read-only card even
  // though the listener is always added.
  syntax.disabled = isReadOnly
  if (!isReadOnly) syntax.title = texts.editSource
  syntax.addEventListener("click", onEdit)

  const tools: (Tool | CopyTool)[] = [
    {
      action: "copy",
      icon: icons.copy,
      title: texts.copy,
      done: blockTools.copied,
      copy: () => navigator.clipboard.writeText(source),
    },
    {action: "open", icon: icons.open, title: texts.open, run: onOpen},
  ]
  // Each `unshift` goes to the front, so the full order is delete-file, delete, copy, open.
  // Without `onDeleteFile` it begins with delete, which takes away the reference through
  // `onRemove`.
  if (!isReadOnly) tools.unshift({action: "delete", icon: icons.remove, title: texts.remove, run: onRemove})
  if (!isReadOnly && onDeleteFile)
    tools.unshift({action: "delete-file", icon: icons.deleteFile, title: texts.deleteFile, run: onDeleteFile})
  const actions = createToolBar(texts.actions, tools)
  actions.className = "qz-reference-actions"
  header.append(iconElement, syntax, actions)

  const body = document.createElement("div")
  body.className = "qz-reference-body qz-rendered-body"
  root.append(header, body)
  // The root goes into the page, while the body is handed out apart so that its content can be
  // mounted and emptied without touching the header.
  return {root, body}
}
