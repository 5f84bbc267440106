/*
 * Draws an icon for a link, chosen by the shape of its address alone, and keeps the editor from
 * handling events on it.
 */
import {WidgetType} from "@codemirror/view"

/**
 * Needs a slash and an ending of 1 to 12 letters or digits, with no scheme in front: `docs/a.md`
 * is a file, while `a.md` and `docs/a.md#top` count as url.
 */
const filePath = /^(?![a-z][a-z\d+.-]*:).*\/.*\.[a-z\d]{1,12}$/i

const icons = {
  file: '<path d="M14 3H7a1 1 0 0 0-1 1v16a1 1 0 0 0 1 1h10a1 1 0 0 0 1-1V7Z"/><path d="M14 3v4h4"/>',
  url: '<path d="M10 14a4 4 0 0 0 5.7 0l3.1-3.1a4 4 0 0 0-5.7-5.7L12 6.3"/><path d="M14 10a4 4 0 0 0-5.7 0l-3.1 3.1a4 4 0 0 0 5.7 5.7l1.1-1.1"/>',
}

/** The small icon that stands before a link whose source shows: a page for files, a chain for other addresses. */
function linkEchoElement(href: string): HTMLElement {
  const kind = filePath.test(href) ? "file" : "url"
  const echo = document.createElement("span")
  echo.className = `qz-link-echo qz-link-echo-${kind}`
  echo.contentEditable = "false"
  echo.dataset.qzEditorUi = "true"
  echo.setAttribute("aria-hidden", "true")
  // The address only picks the icon and never enters this markup.
  echo.innerHTML = `<svg viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round">${icons[kind]}</svg>`
  return echo
}

export class LinkEchoWidget extends WidgetType {
  constructor(readonly href: string) {
    super()
  }

  override eq(other: LinkEchoWidget) {
    return other.href === this.href
  }

  toDOM() {
    return linkEchoElement(this.href)
  }

  override ignoreEvent() {
    return true
  }
}
