import {useEventListener} from "@vueuse/core"
import {enterText} from "../../services"
import {useFileTreeStore} from "../../stores"

const focus = (selector: string) => () => document.querySelector<HTMLElement>(selector)?.focus()

/** The window by keys alone: F6 leads from one area to the next, with Shift back, and F10 opens the menu. */
export function useAreaKeys() {
  const tree = useFileTreeStore()
  const areas = [
    {area: ".titlebar", enter: focus(".brand")},
    {area: ".left-sidebar", enter: focus(".file-tree")},
    {area: ".editor-pane", enter: () => tree.activeFile && enterText(tree.activeFile.path)},
    {area: ".right-pane", enter: focus(".right-pane :is(button, [tabindex='0'])")},
  ]

  useEventListener(document, "keydown", event => {
    if (event.ctrlKey || event.altKey || event.metaKey || event.defaultPrevented) return
    if (event.key === "F10" && !event.shiftKey) {
      event.preventDefault()
      document.querySelector<HTMLElement>(".brand")?.click()
    } else if (event.key === "F6") {
      const shown = areas.filter(({area}) => document.querySelector(area)?.closest("[inert]") === null)
      const at = shown.findIndex(({area}) => document.activeElement?.closest(area))
      // An open dialog keeps the keyboard.
      if (at < 0 && document.activeElement !== document.body) return
      event.preventDefault()
      shown.at((Math.max(at, 0) + (event.shiftKey ? -1 : 1)) % shown.length)?.enter()
    }
  })
}
