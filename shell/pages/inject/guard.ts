/**
 * Runs in every document before its own scripts, in a world of its own, and tells the shell what only the
 * page can see: keys, links, its state, and the wish to leave.
 */

import type {Shortcut} from "../../types"
import type {GuardConfig, GuardReport} from "../../windows/guard-report"
import {keepBrowserKeysQuiet} from "./browser-keys"
import {onUnused} from "./unused-events"

declare const shellConfig: GuardConfig
/** Installed by the shell for this world only. */
declare const shellReport: (text: string) => void

const report = (message: GuardReport) => shellReport(JSON.stringify(message))
const {title, icon, pages, isApplicationPage} = shellConfig

/** Set while the document leaves with the shell's knowledge, so that closing is not asked about. */
let isLeaving = false

function keepTitle() {
  if (document.title !== title) document.title = title
}

function showIcon() {
  // An empty page that comes between two of ours may load no files.
  const isBetween = location.href === "about:blank" && !window.opener
  if (!icon || isBetween || document.querySelector("link[rel~=icon]")) return
  document.head?.append(Object.assign(document.createElement("link"), {rel: "icon", href: icon}))
}

function watchState() {
  let last = ""
  const tell = () => {
    const state = `${document.visibilityState} ${document.hasFocus()} ${screenX} ${screenY} ${outerWidth} ${outerHeight}`
    if (state === last) return
    last = state
    report({type: "state", isFocused: document.hasFocus()})
  }
  for (const type of ["focus", "blur", "resize", "mouseout", "mouseover"])
    addEventListener(type, tell, {passive: true})
  document.addEventListener("visibilitychange", tell)
  // No event tells that the window was moved.
  setInterval(tell, 1000)
  tell()
}

function watchKeys() {
  // The shell calls this when shortcuts change while the document is shown.
  Object.assign(globalThis, {setShortcuts: (shortcuts: Shortcut[]) => (shellConfig.shortcuts = shortcuts)})
  addEventListener(
    "keydown",
    event => {
      const index = shellConfig.shortcuts.findIndex(
        ({key, control = false, shift = false, alt = false, meta = false}) =>
          event.key.toLowerCase() === key.toLowerCase() &&
          event.ctrlKey === control &&
          event.shiftKey === shift &&
          event.altKey === alt &&
          event.metaKey === meta,
      )
      if (index < 0) return
      event.preventDefault()
      event.stopImmediatePropagation()
      report({type: "shortcut", index, isRepeat: event.repeat})
    },
    true,
  )
}

/** The shell hands on keys that were pressed in frames. */
function takeFrameKeys() {
  const pressKey = (pressed: KeyboardEventInit) => {
    const event = new KeyboardEvent("keydown", {...pressed, bubbles: true, cancelable: true, composed: true})
    ;(document.activeElement ?? document).dispatchEvent(event)
  }
  Object.assign(globalThis, {pressKey})
}

function watchLinks() {
  const isOurs = (url: string) => isApplicationPage && url.startsWith(pages)

  const followLink = (event: MouseEvent) => {
    if (event.button > 1) return
    const link = event
      .composedPath()
      .find(node => node instanceof HTMLAnchorElement || node instanceof SVGAElement)
    if (!link) return
    const url =
      link instanceof HTMLAnchorElement ? link.href : new URL(link.href.baseVal, document.baseURI).href
    if (link instanceof HTMLAnchorElement && link.hasAttribute("download") && !/^https?:/.test(url)) return
    const opensWindow =
      event.button === 1 ||
      event.ctrlKey ||
      event.metaKey ||
      event.shiftKey ||
      link.getAttribute("target") === "_blank"
    if (!url || url.startsWith("javascript:") || (isOurs(url) && !opensWindow)) return
    if (!opensWindow && url.split("#")[0] === location.href.split("#")[0]) return
    event.preventDefault()
    report({type: "link", url})
  }
  onUnused("click", () => true, followLink)
  onUnused("auxclick", () => true, followLink)

  // What frames may load is decided when they load it.
  if (window !== window.top) return
  navigation.addEventListener("navigate", event => {
    if (event.destination.sameDocument || event.downloadRequest !== null) return
    if (event.navigationType === "reload" || isOurs(event.destination.url)) {
      isLeaving = true
      return
    }
    event.preventDefault()
    report({type: "link", url: event.destination.url})
  })
}

/** A file dropped where the page has no use for it would replace the page. */
function refuseStrayFiles() {
  for (const type of ["dragover", "drop"] as const)
    onUnused(
      type,
      event => event.dataTransfer?.types.includes("Files") === true,
      event => {
        event.preventDefault()
        event.dataTransfer!.dropEffect = "none"
      },
    )
}

/** The browser's own menu serves text. Elsewhere it would only offer to leave, save or print the page. */
function keepBrowserMenuInText() {
  const isText = ({target}: MouseEvent) => {
    const isEditable =
      target instanceof HTMLElement && (target.isContentEditable || target.matches("input, textarea"))
    const selection = getSelection()
    return isEditable || (selection?.isCollapsed === false && selection.containsNode(target as Node, true))
  }
  onUnused(
    "contextmenu",
    event => !isText(event),
    event => event.preventDefault(),
  )
}

/** On Linux the middle button pastes. With a click beside all text, as on a tab, that would go to where the keyboard is. */
function keepPastingInText() {
  const isText = (target?: EventTarget) =>
    target instanceof Element && target.closest("input, textarea, [contenteditable=true]") !== null
  addEventListener(
    "mouseup",
    event => {
      if (event.button === 1 && !isText(event.composedPath()[0])) event.preventDefault()
    },
    true,
  )
}

watchKeys()
keepBrowserKeysQuiet()
keepBrowserMenuInText()
keepPastingInText()
refuseStrayFiles()
watchLinks()
if (window === window.top) {
  takeFrameKeys()
  watchState()
  // In a window that a page opened, listeners of the first moment don't outlive its empty document.
  setTimeout(() =>
    addEventListener("beforeunload", event => {
      if (!isLeaving) event.preventDefault()
    }),
  )
  // As soon as the document is read: its scripts may take a moment.
  const dress = () => {
    keepTitle()
    showIcon()
    // The application's own pages may say what they show.
    if (document.head && !isApplicationPage)
      new MutationObserver(keepTitle).observe(document.head, {
        childList: true,
        subtree: true,
        characterData: true,
      })
  }
  document.addEventListener("readystatechange", dress, {once: true})
}
