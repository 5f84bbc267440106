import {
  type DiagramLanguage,
  isMathLanguage,
  isSpecialLanguageEnabled,
  type SyntaxOptions,
  syntaxFeatures,
} from "../../markdown"

/** The renderer language of a fence language, if it is drawn. */
export function diagramLanguage(language: string): DiagramLanguage | undefined {
  const name = isMathLanguage(language) ? "katex" : language
  return syntaxFeatures.special.find(each => each === name)
}

/** Whether fences of a language are drawn: it has a renderer, and the user hasn't switched it off. */
export const isLanguageDrawn = (options: SyntaxOptions, language: string): boolean =>
  diagramLanguage(language) !== undefined && isSpecialLanguageEnabled(options, language)
