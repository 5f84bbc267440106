import {editorTexts} from "./index"

/** Rendered text names a document's properties in Chinese: writes the name in the reader's language. */
export function nameProperties(rendered: ParentNode, locale: string | undefined) {
  const heading = rendered.querySelector(".qz-front-matter-header > strong")
  if (heading) heading.textContent = editorTexts(locale).frontMatter.title
}
