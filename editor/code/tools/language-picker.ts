import {isolateHistory, undo} from "@codemirror/commands"
import {changeCodeLanguage} from "../../commands"
import type {EditorWith} from "../../context"
import {createPageElement, loadElement, type VKSuggestInput} from "../../elements"
import {reportError} from "../../report-error"
import {type CodeContext, clearDraftFence} from "../../syntax"
import {fenceLanguageNames, languageIcon} from "../../syntax/languages"
import {lineChanges} from "../../syntax/raw-text"
import {editorTexts} from "../../texts"

/**
 * A field for the language of a block of code. What is typed in it is written at once, and undone as one word: by
 * Escape, too.
 */
export function createLanguagePicker(
  editor: EditorWith<"composing" | "isReadOnly" | "preferences" | "view">,
  getContext: () => CodeContext | undefined,
  onLeave: () => void,
): VKSuggestInput {
  const {view} = editor
  const picker = createPageElement("vk-suggest-input")
  picker.setAttribute("compact", "")
  const texts = editorTexts(editor.preferences.locale).codeTools
  picker.ariaLabel = texts.language
  let isTyping = false

  const show = () =>
    Object.assign(picker, {
      inputValue: getContext()?.language ?? "",
      placeholder: texts.noLanguage,
      options: fenceLanguageNames,
      optionIcon: languageIcon,
    })
  const write = (language: string) => {
    const code = getContext()
    if (!code || editor.isReadOnly() || editor.composing) return
    const change = changeCodeLanguage(view.state, code, language)
    const changes =
      change && lineChanges(view.state.sliceDoc(change.from, change.to), change.insert, change.from)
    if (!changes?.length) return
    view.dispatch({
      changes,
      // It is typed beside the text, where no fence is being opened.
      effects: clearDraftFence.of(),
      annotations: isTyping ? [] : isolateHistory.of("before"),
      // The framework joins what is composed to the step before it, however slowly it comes.
      userEvent: isTyping ? "input.type.compose" : "input.type",
    })
    isTyping = true
  }

  show()
  loadElement("vk-suggest-input").then(show, error => reportError(view.dom, error))
  picker.addEventListener("value-change", event =>
    write((event as CustomEvent<{newValue: string}>).detail.newValue),
  )
  picker.addEventListener("focusout", () => {
    isTyping = false
  })
  picker.addEventListener("keydown", event => {
    if (event.isComposing || (event.key !== "Escape" && (event.key !== "Enter" || picker.showDropdown)))
      return
    event.stopPropagation()
    event.preventDefault()
    if (event.key === "Escape" && isTyping) {
      undo(view)
      isTyping = false
      show()
    }
    if (picker.showDropdown) picker.showDropdown = false
    else onLeave()
  })
  return picker
}
