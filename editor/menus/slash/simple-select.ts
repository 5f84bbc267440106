/*
 * Builds a listbox of options that serves in two ways: floating beside a trigger element, or set
 * into a container. One index, curIndex, says which option is active; the pointer and the keys
 * both change it through setActive, which brings classes and ARIA states into line. The list never
 * takes the focus, so its owner has to pass key events to handleKeyDown. Leaving by key hides the
 * list first and then calls onClose.
 */
import {autoUpdate, computePosition, flip, offset, type Placement, shift} from "@floating-ui/dom"
import {createFloating, createPart, type FloatingHost} from "../floating"
import type {MenuEntry} from "./grid-menu"

const pageStep = 5

/** A list beside a menu's row, or in place of the menu. */
export class SimpleSelect<Entry extends MenuEntry = MenuEntry> {
  readonly root: HTMLElement
  private readonly htmlItems: HTMLElement[]
  /** -1 for none. */
  private curIndex = -1
  private cleanup?: () => void

  constructor(
    host: FloatingHost,
    private readonly items: readonly Entry[],
    private readonly onSelect: (item: Entry) => void,
    private readonly onClose: () => void,
  ) {
    this.root = createFloating(host, "qz-simple-select hide")
    this.root.setAttribute("role", "listbox")
    this.htmlItems = items.map((item, index) => {
      const element = createPart(host.page, "qz-simple-select-item", item.label)
      element.setAttribute("role", "option")
      element.dataset.key = item.key
      element.addEventListener("click", () => onSelect(item))
      element.addEventListener("pointermove", () => {
        // The event fires at every small movement; without the check each one would rewrite all
        // options and scroll the list.
        if (this.curIndex !== index) this.setActive(index)
      })
      return element
    })
    this.root.append(...this.htmlItems)
    // The editor keeps the caret.
    this.root.addEventListener("mousedown", event => event.preventDefault())
  }

  get isVisible() {
    return !this.root.classList.contains("hide")
  }

  get activeItem(): HTMLElement | undefined {
    return this.htmlItems[this.curIndex]
  }

  setActive(index: number) {
    this.curIndex = index
    for (const [each, element] of this.htmlItems.entries()) {
      element.classList.toggle("active", each === index)
      element.setAttribute("aria-selected", String(each === index))
    }
    this.activeItem?.scrollIntoView({block: "nearest"})
  }

  /** The list's width, known without showing it. */
  measureSideWidth(): number {
    // The class is there only while this synchronous code runs, so nothing of it is painted.
    this.root.classList.add("qz-simple-select-measuring")
    const {width} = this.root.getBoundingClientRect()
    this.root.classList.remove("qz-simple-select-measuring")
    return width
  }

  showBeside(trigger: HTMLElement, placement: Placement) {
    this.root.classList.remove("hide")
    // Showing again replaces the earlier autoUpdate, whose listeners would otherwise go on
    // running.
    this.cleanup?.()
    const place = async () => {
      const middleware = [offset(10), flip(), shift({padding: 8, crossAxis: true})]
      const {x, y} = await computePosition(trigger, this.root, {placement, middleware})
      this.root.style.left = `${x}px`
      this.root.style.top = `${y}px`
    }
    this.cleanup = autoUpdate(trigger, this.root, place)
  }

  showInside(container: HTMLElement) {
    this.root.classList.add("qz-simple-select-inline")
    this.root.classList.remove("hide")
    container.append(this.root)
  }

  hide() {
    this.cleanup?.()
    this.cleanup = undefined
    this.root.classList.add("hide")
  }

  destory() {
    // Removing the element alone would leave autoUpdate at work.
    this.hide()
    this.root.remove()
  }

  handleKeyDown(event: KeyboardEvent) {
    const last = this.items.length - 1
    // An empty list returns before preventDefault and so leaves the key as it was.
    if (last < 0) return
    event.preventDefault()
    const index = this.curIndex
    // The arrows wrap round, the page keys stop at the ends. With seven items and index 4,
    // PageDown gives min(6, 9) = 6. From -1, ArrowDown gives 0 and ArrowUp the last item.
    const moves: Record<string, number> = {
      ArrowDown: index < last ? index + 1 : 0,
      ArrowUp: index > 0 ? index - 1 : last,
      Home: 0,
      End: last,
      PageDown: Math.min(last, index + pageStep),
      PageUp: Math.max(0, index - pageStep),
    }
    const next = moves[event.key]
    if (next !== undefined) this.setActive(next)
    else if (event.key === "ArrowLeft" || event.key === "Escape") {
      this.hide()
      this.onClose()
    } else if (event.key === "Enter" && this.items[index]) {
      // With nothing active, items[-1] is undefined, so Enter is used up without a choice.
      this.hide()
      this.onSelect(this.items[index])
    }
  }
}
