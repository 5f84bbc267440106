import createDOMPurify, {type Config, type DOMPurify} from "dompurify"
import {escapeHtmlText} from "./escape-html"
import {preventLoading} from "./external-loads"
import {nestsTooDeep} from "./html-nesting"
import {keepOffOtherMachines} from "./other-machines"

const config: Config = {
  // semantics and annotation: typeset math carries its TeX in them.
  ADD_TAGS: ["font", "semantics", "annotation"],
  ADD_ATTR: ["color", "face", "size", "colwidth"],
  // One click on a form's button would take the window to a foreign page. What stands in the form stays.
  FORBID_TAGS: ["script", "iframe", "object", "embed", "style", "form"],
  // Popovers open above everything else in the window.
  FORBID_ATTR: ["srcdoc", "popover", "popovertarget", "popovertargetaction"],
  // The usual safe addresses, and those of files: "C:/notes/a.png", "file:///notes/a.png".
  ALLOWED_URI_REGEXP:
    /^(?:(?:(?:f|ht)tps?|file|mailto|tel|callto|sms|cid|xmpp|matrix):|[a-z]:[\\/]|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i,
}

/** Drawings may hold HTML labels and a stylesheet of their own, and stay the elements that they are. */
const drawingConfig: Config = {
  IN_PLACE: true,
  USE_PROFILES: {svg: true, svgFilters: true, html: true},
  ADD_TAGS: ["foreignObject"],
  HTML_INTEGRATION_POINTS: {foreignobject: true, "annotation-xml": true},
  FORBID_TAGS: ["form"],
}

/** Icons stand everywhere in the window: no stylesheet of theirs applies to it, and no link leads away from it. */
const iconConfig: Config = {
  RETURN_DOM_FRAGMENT: true,
  USE_PROFILES: {svg: true, svgFilters: true},
  FORBID_TAGS: ["style", "a"],
}

const positionsInPage = new Set(["", "static", "relative", "absolute", "sticky"])

/** Classes of the application's own parts that its styles fix to the window: dialogs, menus, tooltips. */
const windowClass =
  /^(?:wb-|tab-(?:preview|drop-indicator)$|qz-(?:floating|block-actions|slash-|context-menu|selection-toolbar|table-sizer|wiki-preview|footnote-tooltip))/

/** Keeps an element from leaving its page: fixed to the window, it could pass for a part of the application. */
function keepInPage(element: Element) {
  if (!(element instanceof HTMLElement || element instanceof SVGElement)) return
  if (!positionsInPage.has(element.style.position)) element.style.removeProperty("position")
  for (const name of [...element.classList]) if (windowClass.test(name)) element.classList.remove(name)
}

function createSanitizer(config: Config): DOMPurify {
  const purifier = createDOMPurify(window)
  purifier.setConfig(config)
  purifier.addHook("uponSanitizeAttribute", (element, attribute) => {
    // "# Title" would lose its anchor: ids that name a property of the page are dropped, though headings hide none.
    if (attribute.attrName === "id" && /^H[1-6]$/.test(element.nodeName)) attribute.forceKeepAttr = true
  })
  purifier.addHook("afterSanitizeAttributes", preventLoading)
  purifier.addHook("afterSanitizeAttributes", keepOffOtherMachines)
  purifier.addHook("afterSanitizeAttributes", keepInPage)
  return purifier
}

let sanitizer: DOMPurify | undefined
let drawingSanitizer: DOMPurify | undefined
let iconSanitizer: DOMPurify | undefined

// Made on first use: modules that only parse also load where there is no page.
const getSanitizer = () => (sanitizer ??= createSanitizer(config))

/**
 * Makes HTML safe to show: nothing in it runs, and it loads nothing but pictures. What would hang the browser
 * shows as its source.
 */
export const sanitizeHtml = (html: string): string =>
  nestsTooDeep(html) ? escapeHtmlText(html) : getSanitizer().sanitize(html)

/** Whether sanitising would keep an attribute's value. */
export const isSafeAttribute = (element: string, attribute: string, value: string): boolean =>
  getSanitizer().isValidAttribute(element, attribute, value)

/** Makes a drawing, or a part within one, safe where it is, with what its own code has bound to its elements. */
export function sanitizeDrawing(svg: Element) {
  drawingSanitizer ??= createSanitizer(drawingConfig)
  drawingSanitizer.sanitize(svg)
}

/** The safe parts of an icon's SVG markup. */
export function sanitizeIcon(svg: string): DocumentFragment {
  iconSanitizer ??= createSanitizer(iconConfig)
  return iconSanitizer.sanitize(svg) as unknown as DocumentFragment
}
