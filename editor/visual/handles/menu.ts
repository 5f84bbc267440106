/*
 * Builds the popup menu of a block's handle and hands the chosen action to a callback. The buttons
 * are made once and kept by action; each opening then fills in texts, icons and disabled states
 * for the block at hand. Whether the menu is open is asked of the browser's popover and not
 * stored, since the browser can close it too.
 */
import after from "lucide-static/icons/arrow-down-to-line.svg?raw"
import before from "lucide-static/icons/arrow-up-to-line.svg?raw"
import fold from "lucide-static/icons/chevron-down.svg?raw"
import expand from "lucide-static/icons/chevron-up.svg?raw"
import copy from "lucide-static/icons/copy.svg?raw"
import cut from "lucide-static/icons/scissors.svg?raw"
import remove from "lucide-static/icons/trash-2.svg?raw"
import {type EditorTexts, editorTexts, failureText} from "../../texts"
import {placeBelow} from "../../window-place"
import type {BlockAction} from "./actions"

/**
 * This order is that of the buttons on screen and of the arrow keys.
 */
const actions: readonly {action: BlockAction; icon: string}[] = [
  {action: "fold", icon: fold},
  {action: "delete", icon: remove},
  {action: "copy", icon: copy},
  {action: "cut", icon: cut},
  {action: "before", icon: before},
  {action: "after", icon: after},
]

/** What the menu offers for a block. */
interface MenuContent {
  locale: string | undefined
  isFolded: boolean
  disabled: ReadonlySet<BlockAction>
}

/** The menu of a block's handle. It stays open when an action fails, and says why. */
export class BlockMenu {
  /**
   * Whoever makes the menu must put this into the page before opening it, as a popover outside the
   * document can't be shown.
   */
  readonly dom = document.createElement("div")
  private readonly buttons = new Map<BlockAction, HTMLButtonElement>()
  private readonly error = document.createElement("div")
  /**
   * Kept from the last opening, for an error that comes later.
   */
  private locale?: string

  constructor(
    private readonly handle: HTMLElement,
    run: (action: BlockAction) => Promise<void>,
  ) {
    const {dom, error} = this
    dom.className = "qz-floating qz-block-actions"
    dom.popover = "auto"
    dom.setAttribute("role", "menu")
    for (const {action} of actions) {
      const button = document.createElement("button")
      button.type = "button"
      button.dataset.action = action
      button.setAttribute("role", "menuitem")
      button.addEventListener("click", async () => {
        try {
          await run(action)
          this.close()
        } catch (failure) {
          error.textContent = failureText(failure, this.locale)
          // Appending an element that is already there just moves it, so repeated failures show
          // one message.
          dom.append(error)
        }
      })
      this.buttons.set(action, button)
      if (action === "before") dom.append(document.createElement("hr"))
      dom.append(button)
    }
    error.className = "qz-block-action-error"
    error.setAttribute("role", "alert")
    dom.addEventListener("keydown", event => this.onKeyDown(event))
    // This event also comes when Escape or a press outside closes the menu, which never passes
    // through close().
    dom.addEventListener("toggle", () => handle.setAttribute("aria-expanded", String(this.isOpen)))
  }

  get isOpen() {
    return this.dom.matches(":popover-open")
  }

  open({locale, isFolded, disabled}: MenuContent) {
    const {dom, handle, error} = this
    this.locale = locale
    const texts: EditorTexts["blockActions"] = editorTexts(locale).blockActions
    error.remove()
    dom.setAttribute("aria-label", texts.label)
    for (const {action, icon} of actions) {
      const button = this.buttons.get(action)!
      const expands = action === "fold" && isFolded
      // Setting the icon wipes the former label, so the text has to be added after it.
      button.innerHTML = expands ? expand : icon
      button.append(expands ? texts.expand : texts[action])
      button.disabled = disabled.has(action)
    }
    // A closed popover has no box and can't take focus, so it is shown before it is placed and a
    // button focused.
    dom.showPopover({source: handle})
    placeBelow(dom, handle.getBoundingClientRect(), 4)
    this.enabledButtons[0]?.focus({preventScroll: true})
  }

  close() {
    if (this.isOpen) this.dom.hidePopover()
  }

  private get enabledButtons() {
    return [...this.buttons.values()].filter(button => !button.disabled)
  }

  private onKeyDown(event: KeyboardEvent) {
    const buttons = this.enabledButtons
    const current = buttons.indexOf(this.dom.ownerDocument.activeElement as HTMLButtonElement)
    // With six buttons enabled, down from the last gives 6 % 6 = 0, the first; up from the first
    // gives -1, which at() reads as the last.
    const next: Partial<Record<string, number>> = {
      ArrowDown: (current + 1) % buttons.length,
      ArrowUp: current - 1,
      Home: 0,
      End: -1,
    }
    const index = next[event.key]
    if (index === undefined || event.isComposing) return
    buttons.at(index)?.focus()
    event.preventDefault()
    event.stopPropagation()
  }
}
