import {showMessage} from "../elements/feedback"
import {failureText} from "../i18n"

/** What editors can't tell by themselves: their own failures, and those of what the application did for them. */
const failureEvents = [
  "qz-editor-error",
  "qz-editor-render-error",
  "qz-editor-language-error",
  "qz-ai-review-error",
]

const onFailure = (event: Event) => {
  const {detail} = event as CustomEvent<unknown>
  console.error("An editor failed", detail)
  showMessage("error", failureText(detail))
}

/** Tells the user of failures of the editors in an element. */
export function tellFailures(element: HTMLElement) {
  // Some of them don't bubble.
  for (const type of failureEvents) element.addEventListener(type, onFailure, true)
}
