import {EditorView} from "@codemirror/view"
import {isComposed} from "../keyboard"
import {writesText} from "../visual"

/** Where an input method gets a key, its name is unknown, but not its place. */
const mayCompose = (event: KeyboardEvent) =>
  isComposed(event) && !event.isComposing && /^(?:Key|Digit)/.test(event.code)

/**
 * The browser writes only where it finds a line. When nothing but drawn blocks is on the page and they are selected, what
 * is typed over them needs one first: they go with the key, which then writes in the line that is left.
 */
export const typingOverBlocks = EditorView.domEventObservers({
  keydown(event, view) {
    const {state, contentDOM} = view
    if (state.selection.main.empty || state.readOnly || contentDOM.querySelector(":scope > .cm-line")) return
    if (writesText(event, /^.$/u) || mayCompose(event))
      view.dispatch(state.replaceSelection(""), {userEvent: "input.type", scrollIntoView: true})
  },
})
