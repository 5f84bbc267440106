import {shallowRef} from "vue"

/** What the user is asked about links: which of several files one means, or whether to do something with them. */
interface Question {
  title: string
  text?: string
  /** Below the workspace, or full ones. */
  paths: readonly string[]
  /** What the button says that agrees to the paths. Without it, the user picks one of them. */
  action?: string
  /** What the other button says. By default it cancels. */
  refusal?: string
  /** What is agreed to can't be undone. */
  isDangerous?: boolean
  answer(path?: string): void
}

export const referenceQuestion = shallowRef<Question>()

/** Answers the path that the user has chosen, or the first that was agreed to; nothing when the user declined. */
export function askForPath(question: Omit<Question, "answer">): Promise<string | undefined> {
  referenceQuestion.value?.answer()
  return new Promise(resolve => {
    const answer = (path?: string) => {
      referenceQuestion.value = undefined
      resolve(path)
    }
    referenceQuestion.value = {...question, answer}
  })
}
