import type {EditorView} from "@codemirror/view"
import type {EditorWith} from "../../context"
import type {Reference} from "../../options"
import {routeReferenceOpen} from "../../references"
import {editorTexts} from "../../texts"
import {openEditDialog} from "../dialogs/edit-dialog"
import {createReferenceCard} from "./reference-card"

/** Another file that a document shows. */
interface ReferenceBlock {
  /** Its Markdown, as it stands in the document. */
  source: string
  /** As the card shows it; default: the same. */
  shownSource?: string
  /** For screen readers. */
  label: string
  icon?: string
  title: string
  path: string
  /** What its card opens. */
  reference: Reference
  /** The Markdown with another title or path. */
  rewrite(title: string, path: string): string
  /** Whether the file can be deleted with its reference. */
  ownsFile?: boolean
  /** Fills the card and answers what empties it. */
  mount(body: HTMLElement): () => void
}

/**
 * Shows a referenced file in a card, with what can be done with it. Answers what takes it away.
 * @param replace writes another text in place of its source, or answers false when that has changed
 */
export function mountReferenceBlock(
  editor: EditorWith<"acceptsResults" | "navigateToHeading" | "preferences" | "referenceOptions">,
  view: EditorView,
  element: HTMLElement,
  {
    source,
    shownSource = source,
    label,
    icon,
    title,
    path,
    reference,
    rewrite,
    ownsFile = false,
    mount,
  }: ReferenceBlock,
  replace: (text: string) => boolean,
): () => void {
  const {locale} = editor.preferences
  const texts = editorTexts(locale).references
  const {onDeleteReferenceFile} = editor.referenceOptions
  let closeDialog: (() => void) | undefined
  const remove = () => {
    if (replace("")) view.focus()
  }
  const card = createReferenceCard({
    icon,
    source: shownSource,
    isReadOnly: !editor.acceptsResults,
    locale,
    onEdit() {
      closeDialog ??= openEditDialog({
        page: view.dom.ownerDocument,
        title: texts.edit,
        locale,
        fields: [
          {name: "title", label: texts.name, value: title},
          {name: "path", label: texts.path, value: path, required: true},
        ],
        save: ({title, path}) => (replace(rewrite(title, path)) ? undefined : texts.changed),
        onClose() {
          closeDialog = undefined
          view.focus()
        },
      })
    },
    onRemove: remove,
    onDeleteFile:
      ownsFile && onDeleteReferenceFile
        ? () => onDeleteReferenceFile(path).then(isDeleted => isDeleted && remove())
        : undefined,
    onOpen: () => routeReferenceOpen(editor, reference),
  })
  element.classList.add("qz-plugin-reference", "qz-plugin-block")
  element.setAttribute("aria-label", label)
  element.append(card.root)
  const unmount = mount(card.body)
  return () => {
    unmount()
    // Not while the view updates: it hears of the focus that moves.
    if (closeDialog) queueMicrotask(closeDialog)
  }
}
