import {shallowRef} from "vue"

/** What the user is asked about a link that is followed: which of several notes it means, or whether to make one. */
interface Question {
  title: string
  /** Paths in the workspace. */
  paths: readonly string[]
  /** The path doesn't exist yet. */
  creates: boolean
  answer(path?: string): void
}

export const referenceQuestion = shallowRef<Question>()

/** Answers the path that the user has chosen; nothing when the user declined. */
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
