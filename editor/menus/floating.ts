import type {MenuOwner} from "../context"

/** The page that floating elements of an editor go to, and the document theme that colours them. */
export interface FloatingHost {
  page: Document
  theme: string
}

export const floatingHostOf = ({view, theme}: Pick<MenuOwner, "view" | "theme">): FloatingHost => ({
  page: view.dom.ownerDocument,
  theme,
})

/** An element above the page that belongs to an editor: its handlers ignore what happens in it. */
export function createFloating({page, theme}: FloatingHost, className: string): HTMLElement {
  const element = page.createElement("div")
  element.className = `qz-floating ${className}`
  element.dataset.qzEditorUi = "true"
  element.dataset.documentTheme = theme
  page.body.append(element)
  return element
}

/** Builds an element of a page from its class and what is in it. */
export function createPart(page: Document, className: string, ...content: (Node | string)[]): HTMLElement {
  const element = page.createElement("div")
  element.className = className
  element.append(...content)
  return element
}
