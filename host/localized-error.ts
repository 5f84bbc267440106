import {errorCode} from "../packages/core"
import type {Language, Looks, ShellWindow} from "../shell"

/** A failure that a person reads. Its message is English until it is said in a window's language. */
export class LocalizedError extends Error {
  constructor(readonly words: Record<Language, string>) {
    super(words.en)
  }
}

type Phrase = string | ((...args: never[]) => string)
type Arguments<Text> = Text extends (...args: infer Args) => string ? Args : []

/** Makes failures from the entries of a service's texts. */
export function failuresFrom<Texts extends Record<string, Phrase>>(texts: Record<Language, Texts>) {
  return <Name extends keyof Texts>(name: Name, ...args: Arguments<Texts[Name]>): LocalizedError => {
    const say = (language: Language) => {
      const text: Phrase = texts[language][name]!
      return typeof text === "string" ? text : text(...(args as never[]))
    }
    return new LocalizedError({en: say("en"), "zh-CN": say("zh-CN")})
  }
}

export const messageIn = (language: Language, error: Error) =>
  error instanceof LocalizedError ? error.words[language] : error.message

/** Runs an operation whose failure somebody reads in this language. */
export async function answerIn<Result>(
  language: Language,
  operation: () => Promise<Result> | Result,
): Promise<Result> {
  try {
    return await operation()
  } catch (error) {
    throw error instanceof LocalizedError
      ? Object.assign(new Error(error.words[language]), {cause: error, code: errorCode(error)})
      : error
  }
}

/** Runs what windows ask for, and lets each read of a failure in its own language. */
export const answerWindows =
  (looks: Looks) =>
  <Result>(window: ShellWindow, operation: () => Promise<Result> | Result): Promise<Result> =>
    answerIn(looks.of(window).language, operation)
