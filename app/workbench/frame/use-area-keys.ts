import {useEventListener} from "@vueuse/core"
import {isShown, openDialog} from "../../../editor/keyboard"
import {control} from "../../elements/control"
import {enterText} from "../../services"
import {useExtensionTabsStore, useFileTreeStore} from "../../stores"

/** Gives the keyboard to the first thing that shows, by the first selector that finds one. */
const enter = (...selectors: string[]) => {
  const elements = selectors.flatMap(selector => [...document.querySelectorAll<HTMLElement>(selector)])
  elements.find(isShown)?.focus()
}

/** The window by keys alone: F6 leads from one area to the next, with Shift back, and F10 opens the menu. */
export function useAreaKeys() {
  const tree = useFileTreeStore()
  const extensions = useExtensionTabsStore()

  function enterDocument() {
    if (tree.activeFile && !extensions.activeId) enterText(tree.activeFile.path)
    else enter(`.editor-pane > :not(.editor-title-row) ${control}`, `.editor-pane ${control}`)
  }

  const areas = [
    {area: ".titlebar", enter: () => enter(".brand")},
    {
      area: ".left-sidebar",
      enter: () =>
        enter(".left-sidebar [role=tree]", ".left-sidebar input", ".activity-bar [aria-pressed=true]"),
    },
    {area: ".editor-pane", enter: enterDocument},
    {area: ".right-pane", enter: () => enter(`.right-pane ${control}`)},
  ]

  useEventListener(document, "keydown", event => {
    if (event.key !== "F10" && event.key !== "F6") return
    // An open dialog keeps the keyboard.
    if (event.ctrlKey || event.altKey || event.metaKey || event.defaultPrevented || openDialog(document))
      return
    if (event.key === "F10" && !event.shiftKey) {
      event.preventDefault()
      document.querySelector<HTMLElement>(".brand")?.click()
    } else if (event.key === "F6") {
      event.preventDefault()
      const shown = areas.filter(({area}) => document.querySelector(area)?.closest("[inert]") === null)
      const at = shown.findIndex(({area}) => document.activeElement?.closest(area))
      shown.at((Math.max(at, 0) + (event.shiftKey ? -1 : 1)) % shown.length)?.enter()
    }
  })
}
