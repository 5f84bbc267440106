import {EditorView} from "@codemirror/view"
import {TextWidget} from "./text"

/** Where a footnote is first referred to: neither its definition nor at a line's start. */
function findReference(text: string, label: string): number {
  const reference = `[^${label}]`
  for (let at = text.indexOf(reference); at >= 0; at = text.indexOf(reference, at + 1))
    if (at > 0 && text[at - 1] !== "\n" && text[at + reference.length] !== ":") return at
  return -1
}

/** Stands behind a footnote and leads back to where the text refers to it. */
export class FootnoteBackrefWidget extends TextWidget {
  constructor(
    readonly label: string,
    readonly title: string,
  ) {
    super("↩", "footnote-backref")
  }

  override eq(other: FootnoteBackrefWidget) {
    return other.label === this.label && other.title === this.title
  }

  override toDOM(view: EditorView) {
    const element = super.toDOM(view)
    element.setAttribute("aria-label", this.title)
    element.addEventListener("mousedown", event => event.preventDefault())
    element.addEventListener("click", () => {
      const position = findReference(view.state.doc.toString(), this.label)
      if (position >= 0) view.dispatch({effects: EditorView.scrollIntoView(position, {y: "center"})})
    })
    return element
  }
}
