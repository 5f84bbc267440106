/*
 * Shows one Markdown text twice, as rendered HTML and in the visual editor, to compare the two
 * under the same theme. Text and theme come from the page's address or fall back to the sample and
 * a light theme. The editor has to exist before the last step, which copies its computed padding
 * to the rendered side.
 */
import {createQzEditor} from "../../editor/api"
import {MarkdownParser} from "../../editor/markdown"
import "../../editor/themes/document-style.css"
import "../../editor/preview/document.css"
import {sample} from "./sample"

const parameters = new URLSearchParams(location.search)
const theme = parameters.get("theme") ?? "github-light"
const text = parameters.get("text") ?? sample
const rendered = document.querySelector<HTMLElement>("#document")!
rendered.dataset.documentTheme = theme
rendered.innerHTML = new MarkdownParser().html(text)
globalThis.visual = createQzEditor({
  element: document.querySelector<HTMLElement>("#editor")!,
  content: text,
  theme,
})
// Both texts as wide, and as far from the top.
rendered.style.padding = getComputedStyle(visual.view.contentDOM).padding
