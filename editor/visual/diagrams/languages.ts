import {
  isMathLanguage,
  isSpecialLanguageEnabled,
  type SyntaxItem,
  type SyntaxOptions,
  syntaxFeatures,
} from "../../markdown"

export type DiagramLanguage = SyntaxItem<"special">

/** The languages of text diagrams, by the names of their renderers. */
export const textDiagramLanguages: readonly DiagramLanguage[] = syntaxFeatures.special

/** The renderer language of a fence language, if it is drawn. */
export function diagramLanguage(language: string): DiagramLanguage | undefined {
  const name = isMathLanguage(language) ? "katex" : language
  return textDiagramLanguages.find(each => each === name)
}

/** Whether fences of a language are drawn: it has a renderer, and the user hasn't switched it off. */
export const isLanguageDrawn = (options: SyntaxOptions, language: string): boolean =>
  diagramLanguage(language) !== undefined && isSpecialLanguageEnabled(options, language)
