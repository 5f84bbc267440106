/*
 * Builds a modal form of labelled inputs in the page's body and hands the entered values to the
 * caller, keyed by field name. If `save` answers undefined, the dialog closes; if it answers a
 * string, that is shown as an alert and the form stays open with its values for another try. Each
 * way of closing ends in the dialog's own close event, which takes the element out of the page
 * before it calls `onClose`.
 */
import "./dialog.css"
import {keepKeysWithin} from "../../keyboard"
import {editorTexts} from "../../texts"

interface DialogField<Name extends string> {
  name: Name
  label: string
  value: string
  required?: boolean
}

interface EditDialogOptions<Name extends string> {
  /** Over which it opens. */
  page: Document
  title: string
  fields: readonly DialogField<Name>[]
  locale?: string
  /** Answers what keeps the values from being taken; nothing closes the dialog. */
  save(values: Record<Name, string>): string | undefined
  onClose?(): void
}

function labelledInput({name, label, value, required = false}: DialogField<string>) {
  const element = document.createElement("label")
  const input = Object.assign(document.createElement("input"), {name, value, required, spellcheck: false})
  element.append(label, input)
  return {element, input}
}

function button(label: string, className: string, type: "button" | "submit") {
  return Object.assign(document.createElement("button"), {type, className, textContent: label})
}

/** Asks for a few lines of text in a small dialog over the page. Answers the function that closes it. */
export function openEditDialog<Name extends string>(options: EditDialogOptions<Name>): () => void {
  const {page, title, fields, locale, save, onClose} = options
  const texts = editorTexts(locale).dialog
  const dialog = document.createElement("dialog")
  dialog.className = "qz-dialog qz-edit-dialog"
  dialog.dataset.qzEditorUi = "true"
  dialog.setAttribute("aria-label", title)
  const form = document.createElement("form")
  const inputs = fields.map(labelledInput)
  const cancel = button(texts.cancel, "qz-edit-dialog-cancel", "button")
  const actions = document.createElement("div")
  actions.className = "qz-dialog-actions"
  actions.append(cancel, button(texts.save, "qz-edit-dialog-save", "submit"))
  const alert = Object.assign(document.createElement("p"), {role: "alert", hidden: true})
  const heading = Object.assign(document.createElement("h2"), {textContent: title})
  form.append(heading, ...inputs.map(({element}) => element), alert, actions)
  dialog.append(form)

  const close = () => dialog.close()
  // Escape closes a modal dialog without calling `close`, so the cleanup hangs on the event, not
  // on the buttons.
  dialog.addEventListener("close", () => {
    dialog.remove()
    onClose?.()
  })
  cancel.addEventListener("click", close)
  // The target is the dialog itself only outside the form. A click would also count when a
  // selection dragged out of an input ends there; a press doesn't.
  dialog.addEventListener("mousedown", event => event.target === dialog && close())
  keepKeysWithin(dialog)
  form.addEventListener("submit", event => {
    event.preventDefault()
    const values = Object.fromEntries(inputs.map(({input}) => [input.name, input.value]))
    const problem = save(values as Record<Name, string>)
    // An empty string counts as a problem too and keeps the dialog open.
    if (problem === undefined) return close()
    alert.textContent = problem
    alert.hidden = false
  })
  // `showModal` throws for a dialog outside a document, so this comes first.
  page.body.append(dialog)
  dialog.showModal()
  inputs[0]?.input.select()
  return close
}
