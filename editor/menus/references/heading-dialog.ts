/*
 * Shows a modal dialog with the headings of the open document, narrowed by a filter, and answers
 * with the one that was chosen. The heading list, the file it belongs to and the choice are
 * variables that the handlers share; picking another file replaces list and file together. The
 * promise settles on the dialog's close event, with whatever has been chosen by then.
 */
import type {EditorContext} from "../../context"
import {parseWikiDocument} from "../../markdown"
import {type HeadingAnchor, headingAnchors} from "../../markdown/heading-anchors"
import {editorTexts, failureText} from "../../texts"
import {createButton, createDialog} from "../dialog"
import {createPart} from "../floating"
import type {ChosenReference} from "./chosen-reference"

const headingsOf = (text: string) => headingAnchors(parseWikiDocument(text))

/** Lets the user choose a heading of the document or of another one. Answers nothing when they don't. */
export function chooseHeading(editor: EditorContext): Promise<ChosenReference | undefined> {
  const {view, referenceOptions, preferences} = editor
  const pickFile = referenceOptions.onPickReferenceFile
  const page = view.dom.ownerDocument
  const texts = editorTexts(preferences.locale).headingDialog
  let headings = headingsOf(view.state.doc.toString())
  // Empty for the open document, whose links are then a bare fragment such as "#intro"; once
  // "b.md" is picked they become "b.md#intro".
  let file = ""
  let chosen: ChosenReference | undefined

  const dialog = createDialog(editor, "qz-heading-dialog")
  dialog.ariaLabel = texts.title
  const title = page.createElement("h2")
  title.textContent = texts.title
  const filter = page.createElement("input")
  Object.assign(filter, {type: "text", placeholder: texts.filter, ariaLabel: texts.filter, spellcheck: false})
  const list = createPart(page, "qz-heading-dialog-list")
  const message = page.createElement("p")
  message.setAttribute("role", "status")
  const showList = () => {
    const wanted = filter.value.toLowerCase()
    const found = headings.filter(({title}) => title.toLowerCase().includes(wanted))
    const choose = ({title, anchor}: HeadingAnchor) => {
      // Set before closing, because the close listener answers with it. An anchor "a b" is written
      // as "a%20b".
      chosen = {title, href: `${file}#${encodeURIComponent(anchor)}`}
      dialog.close()
    }
    list.replaceChildren(
      ...found.map(heading =>
        createButton(page, `${"#".repeat(heading.level)} ${heading.title}`, () => choose(heading)),
      ),
    )
    message.textContent = found.length ? "" : texts.empty
  }
  const pick = async () => {
    fileButton.disabled = true
    try {
      const picked = await pickFile!(true)
      // The dialog may have been closed while the file was being picked; its state then stays as
      // it was.
      if (!picked || !dialog.open) return
      file = picked.href
      headings = headingsOf(picked.content ?? "")
      title.textContent = picked.title
      // What was typed was meant for the former file and could hide the headings of this one.
      filter.value = ""
      showList()
    } catch (error) {
      message.textContent = failureText(error, preferences.locale)
    } finally {
      fileButton.disabled = false
      filter.focus()
    }
  }
  const fileButton = createButton(page, texts.otherFile, () => void pick())
  // Without a host function for picking files the button stays disabled; the non-null call in pick
  // relies on that.
  fileButton.disabled = !pickFile
  const actions = createPart(
    page,
    "qz-dialog-actions",
    fileButton,
    createButton(page, texts.cancel, () => dialog.close()),
  )
  filter.addEventListener("input", showList)
  filter.addEventListener("keydown", event => {
    // An Enter that confirms an input method's candidate must not choose a heading.
    if (event.key !== "Enter" || event.isComposing) return
    event.preventDefault()
    list.querySelector("button")?.click()
  })
  // A press inside the panel has its target in there; the dialog itself is the target when its
  // backdrop is pressed.
  dialog.addEventListener("mousedown", event => event.target === dialog && dialog.close())
  dialog.append(createPart(page, "qz-heading-dialog-panel", title, filter, list, message, actions))
  page.body.append(dialog)
  showList()
  dialog.showModal()
  filter.focus()
  return new Promise(resolve => dialog.addEventListener("close", () => resolve(chosen)))
}
