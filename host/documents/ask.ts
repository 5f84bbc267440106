import type {Dialogs, MessageBoxOptions, ShellWindow} from "../../shell"

/** English and Chinese. */
export type Text = readonly [english: string, chinese: string]

interface Question<Answer extends string> {
  kind: MessageBoxOptions["kind"]
  title?: Text
  /** A path or another program's words, which have no translation, or a text. */
  message: string | Text
  detail?: string | Text
  /** From left to right; the last one is also the answer of Escape. */
  buttons: Record<Answer, Text>
  /** Default: the last button. */
  defaultButton?: NoInfer<Answer>
}

/** Asks in a box of the host's own, attached to the window if there is one. */
export type Ask = <Answer extends string>(question: Question<Answer>, window?: ShellWindow) => Promise<Answer>

export function createAsk(dialogs: Dialogs, locale: string): Ask {
  const isChinese = locale.toLowerCase().startsWith("zh")
  const inLanguage = (text: string | Text) => (typeof text === "string" ? text : text[isChinese ? 1 : 0])
  return async ({kind, title, message, detail, buttons, defaultButton}, window) => {
    const answers = Object.keys(buttons) as (keyof typeof buttons)[]
    const last = answers.length - 1
    const index = await dialogs.showMessage(
      {
        kind,
        title: title && inLanguage(title),
        message: inLanguage(message),
        detail: detail && inLanguage(detail),
        buttons: answers.map(answer => inLanguage(buttons[answer])),
        defaultButton: defaultButton ? answers.indexOf(defaultButton) : last,
        cancelButton: last,
      },
      window,
    )
    return answers[index] ?? answers[last]!
  }
}
