/*
 * Draws a proposed edit as a card with two read-only previews and three buttons, whose clicks go
 * to the host with the edit's id. Each widget records the host's state when it is made, so that
 * `eq` can tell whether a drawn card still holds. Previews opened while drawing are kept by
 * element until `destroy` closes them.
 */
import {type EditorView, WidgetType} from "@codemirror/view"
import {editorTexts} from "../../texts"
import {runHistoryKey} from "../navigation/widget-keys"

interface Preview {
  destroy(): void
}

/** Who shows a proposal and carries the user's answers out. */
export interface ReviewHost {
  /** Cards are drawn anew when it rises. */
  readonly visualGeneration: number
  isReadOnly(): boolean
  createReadOnlyPreview(element: HTMLElement, text: string): Preview
  acceptReview(id: string): void
  rejectReview(id: string): void
  acceptAllReviews(id: string): void
}

/** A proposed edit as its card shows it. */
interface ProposedChange {
  id: string
  before: string
  after: string
  index: number
  total: number
  locale: string
}

/**
 * The heading shows `index` and `total`, so they count too: once the first of three edits is
 * decided, "2 / 3" must be redrawn as "1 / 2".
 */
const isSameChange = (a: ProposedChange, b: ProposedChange) =>
  (["id", "before", "after", "index", "total", "locale"] as const).every(field => a[field] === b[field])

/**
 * Keyed by element, not by widget: CodeMirror may pass a drawn element on to an equal widget,
 * whose `destroy` must still find what another instance opened.
 */
const previews = new WeakMap<HTMLElement, Preview[]>()

function element(name: string, className: string, ...children: (Node | string)[]) {
  const created = document.createElement(name)
  created.className = className
  created.append(...children)
  return created
}

/** A proposed edit between the lines: the text before and after it, and the answers that there are. */
export class ReviewChangeWidget extends WidgetType {
  /**
   * Copied, since old and new widgets share one host: read live, its values would be the same on
   * both sides of `eq`.
   */
  private readonly isReadOnly: boolean
  private readonly generation: number

  constructor(
    private readonly host: ReviewHost,
    private readonly change: ProposedChange,
  ) {
    super()
    this.isReadOnly = host.isReadOnly()
    this.generation = host.visualGeneration
  }

  override eq({change, isReadOnly, generation}: ReviewChangeWidget) {
    return (
      isSameChange(change, this.change) && isReadOnly === this.isReadOnly && generation === this.generation
    )
  }

  toDOM(view: EditorView) {
    const {id, before, after, index, total, locale} = this.change
    const texts = editorTexts(/^zh/i.test(locale) ? undefined : "en").review
    const open: Preview[] = []
    const part = (name: "before" | "after", text: string) => {
      const preview = element("div", "qz-ai-review-preview")
      // An empty side, such as the text before an insertion, gets a placeholder and opens no
      // preview.
      if (text) open.push(this.host.createReadOnlyPreview(preview, text))
      else {
        preview.classList.add("qz-ai-review-empty")
        preview.textContent = texts.empty
      }
      return element(
        "div",
        `qz-ai-review-${name} qz-review-${name}`,
        element("small", "", texts[name]),
        preview,
      )
    }
    const button = (action: "accept" | "reject" | "all", answer: () => void) => {
      const created = element("button", "", texts[action]) as HTMLButtonElement
      created.type = "button"
      created.dataset.action = action
      // Rejecting changes no text, so it stays possible in a read-only document.
      created.disabled = this.isReadOnly && action !== "reject"
      // Keeps a mouse press from moving the focus; the click still follows.
      created.onmousedown = event => event.preventDefault()
      created.onclick = event => {
        event.stopPropagation()
        answer()
      }
      return created
    }
    const card = element(
      "div",
      "qz-ai-review qz-ai-review-card",
      element("strong", "", `${texts.heading} ${index + 1} / ${total}`),
      part("before", before),
      part("after", after),
      element(
        "div",
        "qz-ai-review-actions",
        button("accept", () => this.host.acceptReview(id)),
        button("reject", () => this.host.rejectReview(id)),
        button("all", () => this.host.acceptAllReviews(id)),
      ),
    )
    card.role = "group"
    card.ariaLabel = texts.label
    const widget = element("div", "qz-review-widget", card)
    // `goToCard` finds the card by this id, and `decide` looks for it around the focused element.
    widget.dataset.reviewId = id
    widget.dataset.qzEditorUi = "review"
    widget.contentEditable = "false"
    widget.onkeydown = event => {
      if (event.key === "Escape") view.focus()
      // One press decides one card, even if it is held when the next one gets the keyboard.
      else if ((event.repeat && event.key === "Enter") || runHistoryKey(view, event)) event.preventDefault()
    }
    previews.set(widget, open)
    return widget
  }

  override destroy(widget: HTMLElement) {
    for (const preview of previews.get(widget) ?? []) preview.destroy()
  }

  /**
   * CodeMirror leaves events inside the card to the card's own handlers.
   */
  override ignoreEvent() {
    return true
  }
}
