import {renderMarkdownPreview} from "../../packages/plugin-core"

/** Where one of these stands, Markdown may mean something else than its letters. */
const marks = /[*_`~=^[\]<>$\\&:!#]/

/** Markdown as HTML, and as the words that remain of it where there is only room for text. */
export async function rendered(markdown: string): Promise<{html: string; text: string}> {
  if (!marks.test(markdown)) return {html: "", text: markdown}
  const html = await renderMarkdownPreview(markdown)
  const {textContent} = new DOMParser().parseFromString(html, "text/html").body
  return {html, text: textContent?.trim() || markdown}
}
