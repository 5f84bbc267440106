/*
 * Renders a Markdown text to HTML under the syntax options and theme chosen on the page. The
 * checkboxes are built from the lists of syntax features, and a change in the form reads them all
 * back and renders the whole text again. A theme only sets data attributes, so it needs no new
 * rendering. `show` on `window` replaces the text and renders it with the current choices.
 */
import "katex/dist/katex.min.css"
import {MarkdownParser, normalizeSyntaxOptions, type SyntaxGroup, syntaxFeatures} from "../../editor/markdown"
import note from "./fixtures/note.md?raw"

const article = document.querySelector<HTMLElement>("#document")!
const form = document.querySelector<HTMLFormElement>("#options")!
const themes = document.querySelector<HTMLSelectElement>("#theme")!

/** What the page shows; browser tests put texts of their own here. */
let text = note

/** The groups that change what the renderer makes of a text. */
const groups = ["extended", "html"] satisfies SyntaxGroup[]

function chosenOptions() {
  // A name is a group alone, such as `html`, or a group and an item joined by a dot. It must match
  // what `checkbox` was given, as a missing box would throw here.
  const isOn = (name: string) => form.querySelector<HTMLInputElement>(`[name="${name}"]`)!.checked
  const chosen = groups.map(group => {
    const items = syntaxFeatures[group].map(item => [item, isOn(`${group}.${item}`)])
    return [group, {enabled: isOn(group), items: Object.fromEntries(items)}]
  })
  return normalizeSyntaxOptions(Object.fromEntries(chosen))
}

function render() {
  article.innerHTML = new MarkdownParser(chosenOptions()).html(text)
}

function checkbox(name: string, label: string) {
  const element = document.createElement("label")
  const input = Object.assign(document.createElement("input"), {type: "checkbox", name, checked: true})
  element.append(input, ` ${label}`)
  return element
}

for (const group of groups) {
  const fieldset = document.createElement("fieldset")
  fieldset.append(checkbox(group, group))
  for (const item of syntaxFeatures[group]) fieldset.append(checkbox(`${group}.${item}`, item))
  form.append(fieldset)
}

for (const theme of ["github-light", "github-dark", "academic-paper"]) themes.add(new Option(theme))
themes.value = new URLSearchParams(location.search).get("theme") ?? "github-light"
const applyTheme = () => {
  document.documentElement.dataset.theme = themes.value
  article.dataset.documentTheme = themes.value
}

themes.addEventListener("change", applyTheme)
form.addEventListener("change", render)
applyTheme()
render()

Object.assign(window, {
  show(markdown: string) {
    text = markdown
    render()
  },
})
// Set last, when the first rendering is done and `show` can be called.
document.body.dataset.ready = "yes"
