import {isElement, isText} from "../page-nodes"
import {editorTexts} from "../texts"
import {createAlertHeader} from "./alert-header"

/** What the user has set for the page. */
interface PagePreferences {
  locale?: string
  /** On unless false. */
  completedTaskStrikethrough?: boolean
  /** On unless false. */
  showImageCaptions?: boolean
}

/** Rendered text names a document's properties in Chinese: writes the name in the reader's language. */
function nameProperties(rendered: ParentNode, locale: string | undefined) {
  const heading = rendered.querySelector(".qz-front-matter-header > strong")
  if (heading) heading.textContent = editorTexts(locale).frontMatter.title
}

function nameAlerts(rendered: ParentNode) {
  for (const {firstChild: text} of rendered.querySelectorAll("blockquote.qz-alert > p:first-child")) {
    const [mark, type] = /^\s*\[!(\w+)\]/.exec(text?.textContent ?? "") ?? []
    if (!isText(text) || !mark || !type) continue
    text.data = text.data.slice(mark.length)
    text.before(createAlertHeader(type.toUpperCase()))
  }
}

/** Strikes out what is done, but neither code nor the tasks below it. */
function strikeItem(item: Element) {
  for (const node of [...item.childNodes])
    if (isElement(node)) {
      if (!node.matches("input, ul, ol, pre")) node.classList.add("qz-task-completed")
    } else if (node.textContent!.trim()) {
      const [blank] = /^\s*/.exec(node.textContent!)!
      const text = document.createElement("span")
      text.className = "qz-task-completed"
      text.textContent = node.textContent!.slice(blank.length)
      node.replaceWith(blank, text)
    }
}

function showTasks(rendered: ParentNode, strikesCompleted: boolean) {
  const boxes = ":is(.qz-task-item, .qz-task-item > p) > input:first-child"
  for (const box of rendered.querySelectorAll<HTMLInputElement>(boxes)) {
    // Browsers draw disabled boxes grey.
    box.disabled = false
    box.ariaDisabled = "true"
    box.tabIndex = -1
    if (box.defaultChecked && strikesCompleted) strikeItem(box.closest("li")!)
  }
}

/** Whether an element has a line of the source for itself. */
function standsAlone(element: Element) {
  const endsLine = (side: "previousSibling" | "nextSibling", lineBreak: RegExp) => {
    let next = element[side]
    if (isText(next)) {
      if (lineBreak.test(next.data)) return true
      if (next.data.trim()) return false
      next = next[side]
    }
    return !next || (isElement(next) && next.matches("br, input, ul, ol"))
  }
  return endsLine("previousSibling", /\n\s*$/) && endsLine("nextSibling", /^\s*\n/)
}

/** Writes the titles of pictures below them. */
function showCaptions(rendered: ParentNode) {
  for (const image of rendered.querySelectorAll<HTMLImageElement>(":is(p, li) > img[title]")) {
    if (!image.title || !standsAlone(image)) continue
    const captioned = document.createElement("span")
    captioned.className = "qz-captioned-image"
    const caption = document.createElement("span")
    caption.className = "qz-image-caption"
    caption.textContent = image.title
    image.replaceWith(captioned)
    captioned.append(image, caption)
  }
}

/** Shows what the renderer leaves as it stands in the text as the page does. */
export function showAsOnPage(rendered: ParentNode, preferences: PagePreferences) {
  nameProperties(rendered, preferences.locale)
  nameAlerts(rendered)
  showTasks(rendered, preferences.completedTaskStrikethrough !== false)
  if (preferences.showImageCaptions !== false) showCaptions(rendered)
}
