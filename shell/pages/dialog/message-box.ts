/*
 * Draws a question and reports the choice as a button's index. messageBox only builds the template
 * and handleMessageKeys only acts on buttons already in the page, so a caller can do its own
 * rendering and listening. showMessage does both for a whole page, and Escape there gives the
 * index of the cancel button.
 */
import {html, render} from "lit"
import type {DialogRequest} from "../../dialogs/messages"
import {icons} from "./icons"

type Options = Extract<DialogRequest, {type: "message"}>["options"]

/** The text and buttons of a question; the picker asks its own with it too. */
export function messageBox(options: Options, choose: (index: number) => void) {
  const {kind = "none", message, detail, buttons, defaultButton} = options
  return html`
    <main class="message" role="alertdialog" aria-labelledby="message" aria-describedby="detail">
      ${kind === "none" ? "" : html`<div class="kind ${kind}">${icons[kind]}</div>`}
      <div class="text">
        <h1 id="message">${message}</h1>
        ${detail ? html`<p id="detail">${detail}</p>` : ""}
      </div>
      <footer>
        ${buttons.map(
          (label, index) =>
            html`<button class=${index === defaultButton ? "primary" : ""} @click=${() => choose(index)}>${label}</button>`,
        )}
      </footer>
    </main>
  `
}

/** Left and right go from button to button; Enter and the space bar press the one with the keyboard. */
export function handleMessageKeys(event: KeyboardEvent, cancel: () => void) {
  if (event.key === "Escape") return cancel()
  const step = {ArrowLeft: -1, ArrowRight: 1}[event.key]
  if (!step) return
  const buttons = [...document.querySelectorAll<HTMLElement>(".message footer button")]
  // There is no wrapping: on the last of three buttons, right asks for 2 + 1 = 3, finds nothing
  // and the focus stays. With no button focused, indexOf gives -1, so right reaches button 0 and
  // left does nothing.
  buttons[buttons.indexOf(document.activeElement as HTMLElement) + step]?.focus()
}

export function showMessage(
  options: Options,
  answer: (index: number) => void,
  fitHeight: (height: number) => void,
) {
  render(messageBox(options, answer), document.body)
  document.querySelector<HTMLElement>("button.primary")?.focus({preventScroll: true})
  addEventListener("keydown", event => handleMessageKeys(event, () => answer(options.cancelButton)))
  const box = document.querySelector(".message")!
  // Measured after render, since only then does the box have a height.
  fitHeight(Math.ceil(box.scrollHeight))
}
