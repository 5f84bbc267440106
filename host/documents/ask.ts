import {failureWords} from "../../packages/core"
import type {Dialogs, MessageBoxOptions, ShellWindow} from "../../shell"
import {type DocumentTexts, texts} from "./texts"

interface Question<Answer extends string> extends Pick<MessageBoxOptions, "kind" | "title" | "detail"> {
  /** A text, or what has failed. */
  message: unknown
  /** From left to right; the last one is also the answer of Escape. */
  buttons: Record<Answer, string>
  /** Default: the last button. */
  defaultButton?: NoInfer<Answer>
}

/** Asks in a box of the host's own, in the language of the window that it belongs to, if there is one. */
export type Ask = <Answer extends string>(
  word: (text: DocumentTexts) => Question<Answer>,
  window?: ShellWindow,
) => Promise<Answer>

export function createAsk(dialogs: Dialogs): Ask {
  return async (word, window) => {
    const {language} = dialogs.looks.of(window)
    const {buttons, defaultButton, message, ...box} = word(texts[language])
    const answers = Object.keys(buttons) as (keyof typeof buttons)[]
    const last = answers.length - 1
    const index = await dialogs.showMessage(
      {
        ...box,
        message: failureWords(message, language),
        buttons: answers.map(answer => buttons[answer]),
        defaultButton: defaultButton ? answers.indexOf(defaultButton) : last,
        cancelButton: last,
      },
      window,
    )
    return answers[index] ?? answers[last]!
  }
}
