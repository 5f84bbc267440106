/*
 * Asks for the text and address of a link or picture in a modal dialog and writes the Markdown for
 * it. The place of insertion, and any link around the selection, are captured before the dialog
 * takes the focus. Submitting cleans the address, checks that the place still stands, closes the
 * dialog, and then either replaces the existing link or inserts at the captured place, which is
 * released once the dialog has closed and the insertion has settled.
 */
import image from "lucide-static/icons/image.svg?raw"
import link from "lucide-static/icons/link.svg?raw"
import {captureInsertion} from "../commands"
import type {InsertionTarget, MenuOwner} from "../context"
import {linkDestination, linkLabel} from "../markdown/destination"
import {reportError} from "../report-error"
import {editorTexts} from "../texts"
import {createButton, createDialog} from "./dialog"
import {existingLink} from "./existing-link"
import {createPart} from "./floating"

export type LinkKind = "image" | "link"

interface Field {
  label: string
  placeholder: string
  value: string
}

function createField(page: Document, {label, placeholder, value}: Field) {
  const caption = page.createElement("span")
  caption.textContent = label
  const input = page.createElement("input")
  Object.assign(input, {placeholder, value, autocomplete: "off"})
  const field = page.createElement("label")
  field.className = "qz-link-dialog-field"
  field.append(caption, input)
  return {field, input}
}

/** No link can stand in another one. */
const withoutLinks = (source: string) => source.replace(/(?<!!)\[([^[\]]*)\]\([^()]*\)/g, "$1")

/** The path of a file as Windows copies it: between quotes, and with signs that would escape others in Markdown. */
const windowsPath = /^"?([a-z]:\\[^"]*)"?$/i
/**
 * For "C:\a b\_c.md" in quotes the first group is the path without them, which becomes C:/a
 * b/_c.md. Any other address comes back unchanged.
 */
const withSlashes = (address: string) => windowsPath.exec(address)?.[1]?.replaceAll("\\", "/") ?? address

/** Asks for the text and the address of a link or picture, and inserts it in place of the selection or of the link there. */
export function openLinkDialog(editor: MenuOwner & InsertionTarget, kind: LinkKind) {
  const {view} = editor
  const page = view.dom.ownerDocument
  const {linkDialog: texts, insertions} = editorTexts(editor.preferences.locale)
  const own = texts[kind]
  // Only links are changed in place; a picture is always inserted anew.
  const existing = kind === "link" ? existingLink(editor) : undefined
  const place = captureInsertion(editor)

  const dialog = createDialog(editor, "qz-link-dialog")
  const close = () => dialog.close()
  const icon = createPart(page, "qz-link-dialog-icon")
  icon.innerHTML = kind === "image" ? image : link
  icon.ariaHidden = "true"
  const title = page.createElement("h2")
  title.id = `qz-link-dialog-${crypto.randomUUID()}`
  title.textContent = own.title
  dialog.setAttribute("aria-labelledby", title.id)
  const closeButton = createButton(page, "×", close)
  closeButton.className = "qz-link-dialog-close"
  closeButton.ariaLabel = texts.close
  // Line breaks become spaces here, since a one-line input would drop them and join the words on
  // either side.
  const text = createField(page, {
    label: own.text,
    placeholder: own.text,
    value: (existing?.text ?? withoutLinks(place.selected)).replace(/\s+/g, " "),
  })
  const address = createField(page, {
    label: own.address,
    placeholder: own.placeholder,
    value: existing?.address ?? "",
  })
  // The browser holds back an empty required field, but not one of mere spaces, which the submit
  // handler catches.
  Object.assign(address.input, {required: true, spellcheck: false, autocapitalize: "none"})
  const hint = page.createElement("p")
  hint.className = "qz-link-dialog-hint"
  hint.textContent = own.hint
  const actions = createPart(
    page,
    "qz-dialog-actions",
    createButton(page, texts.cancel, close),
    createButton(page, texts.insert, undefined, "submit"),
  )
  const form = page.createElement("form")
  form.append(
    createPart(page, "qz-link-dialog-header", icon, title, closeButton),
    text.field,
    address.field,
    hint,
    actions,
  )
  dialog.append(form)

  const showFailure = (text: string) => {
    // The earlier message goes first, so repeated attempts show one alert.
    form.querySelector("[role=alert]")?.remove()
    const alert = page.createElement("p")
    alert.setAttribute("role", "alert")
    alert.textContent = text
    form.append(alert)
  }
  let inserting: Promise<unknown> | undefined
  // The close event comes after the submit handler has run through, so the insertion it started is
  // already set here. The place must outlast it; after a cancel there is nothing to wait for.
  dialog.addEventListener("close", async () => {
    await inserting
    place.release()
  })
  form.addEventListener("submit", event => {
    event.preventDefault()
    const typed = linkDestination(withSlashes(address.input.value.trim()))
    if (!typed) return address.input.focus()
    // As in plain text: without a scheme it would be a file's path.
    const target = /^www\./i.test(typed) ? `http://${typed}` : typed
    // Checked while the dialog is open, so what was typed isn't lost when the place is gone.
    if (!(existing ?? place).isValid()) return showFailure(insertions.placeGone)
    const label = linkLabel(text.input.value) || (kind === "link" ? typed : "")
    // The text has the keyboard again when the link comes: the caret goes along with it.
    close()
    // The rest carries the title along: with b.md typed over a.md "t", the link ends in (b.md
    // "t").
    if (existing) return existing.replace(`[${label}](${target}${existing.rest})`)
    inserting = place
      .insert(`${kind === "image" ? "!" : ""}[${label}](${target})`)
      .catch(error => reportError(view.dom, error))
  })
  // showModal() throws for a dialog that isn't in the page, so it is appended first.
  page.body.append(dialog)
  dialog.showModal()
  address.input.focus()
  address.input.select()
}
