import {isMathLanguage, type SyntaxItem, syntaxFeatures} from "../../markdown"

export type DiagramLanguage = SyntaxItem<"special">

/** The languages of text diagrams, by the names of their renderers. */
export const textDiagramLanguages: readonly DiagramLanguage[] = syntaxFeatures.special

/** The renderer language of a fence language, if it is drawn. */
export function diagramLanguage(language: string): DiagramLanguage | undefined {
  const name = isMathLanguage(language) ? "katex" : language
  return textDiagramLanguages.find(each => each === name)
}
