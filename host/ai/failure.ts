import type {Language} from "../../shell"
import {type AiTexts, texts} from "./texts"

type Arguments<Name extends keyof AiTexts> = AiTexts[Name] extends (...args: infer Args) => string ? Args : []

/** A failure that a person reads. Its message is English until `messageIn` says it in a window's language. */
export class AiFailure extends Error {
  constructor(readonly sentence: (texts: AiTexts) => string) {
    super(sentence(texts.en))
  }
}

export const failure = <Name extends keyof AiTexts>(name: Name, ...args: Arguments<Name>) =>
  new AiFailure(words => {
    const text = words[name]
    return typeof text === "function" ? (text as (...values: unknown[]) => string)(...args) : text
  })

export const messageIn = (language: Language, error: Error) =>
  error instanceof AiFailure ? error.sentence(texts[language]) : error.message
