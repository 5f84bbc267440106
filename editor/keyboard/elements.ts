import {samePath} from "../../packages/core"

/** Whether an element shows the text that is typed in it. */
export const isText = (element: Element | null): element is HTMLElement =>
  element?.matches(":read-write") === true && !(element as HTMLElement).editContext

export const isShown = (element: Element) =>
  element.isConnected && element.checkVisibility({visibilityProperty: true})

/** Whether an operation holds what the element belongs to: nothing can be typed there for a moment. */
export const isBusy = (element: Element) => element.closest("[aria-busy=true], [inert]") !== null

/** The dialog that lies over everything else. */
export const openDialog = (page: Document) =>
  [...page.querySelectorAll<HTMLElement>(".wb-dialog, dialog:modal, [aria-modal=true]")].findLast(isShown)

export const isMenuOpen = (page: Document) => [...page.querySelectorAll("[role=menu]")].some(isShown)

/** The document that an element belongs to, as whoever shows it names it. */
export const documentAround = (element: Element | undefined) =>
  element?.closest<HTMLElement>("[data-qz-document-path]")?.dataset.qzDocumentPath

export const isSameDocument = (a: string | undefined, b: string | undefined) =>
  a !== undefined && b !== undefined && samePath(a, b)
