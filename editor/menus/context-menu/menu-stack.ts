/*
 * Shows a menu and its submenus as a stack in which the last one takes the keys. Pointer and keys
 * meet in the same few steps: activate highlights an entry, openChildren puts a submenu on the
 * stack, closeAbove takes off what lies over a menu, and choose closes everything and runs the
 * entry. The focus never moves into the menu, so keys are caught on the page and a screen reader
 * is told of the entry through the focused element. A stack serves for one opening: after close
 * its listeners are gone.
 */
import {placeBeside, placeInWindow} from "../../window-place"
import {createFloating, createPart, type FloatingHost} from "../floating"
import {PointerAim} from "../pointer-aim"

export interface MenuItem {
  label: string
  /** SVG markup, or a few letters. */
  icon?: string
  shortcut?: string
  isDisabled?: boolean
  /** Marked as what holds now. */
  isActive?: boolean
  /**
   * An entry with children opens them when chosen, and its run is not called.
   */
  children?: readonly MenuLine[]
  run?(): void
}

export type MenuLine = MenuItem | "separator"

interface OpenMenu {
  root: HTMLElement
  items: readonly Entry[]
  /**
   * Index into items, or -1 while nothing is highlighted.
   */
  active: number
}

/**
 * Either a line of the menu with its element or a bare button, which has neither label nor run.
 */
type Entry = Partial<MenuItem> & {element: HTMLElement}

/** The buttons of a menu's header, or of a palette. They stand in rows. */
const buttonsIn = (root: HTMLElement): Entry[] =>
  [...root.querySelectorAll("button")].map(element => ({element, isDisabled: element.disabled}))

const isButton = ({element}: Entry) => element.matches("button")

function centreOf({element}: Entry) {
  const {left, top, width, height} = element.getBoundingClientRect()
  return {x: left + width / 2, y: top + height / 2}
}

/** Who only passes over an entry doesn't open it. */
const hoverDelay = 120

const arrows = {child: "›", active: "✓"}

/** A menu with its submenus. The focus stays in the text; keys are led to the menu while it is open. */
export class MenuStack {
  /**
   * From the main menu to the innermost one; a palette takes a place here like a submenu.
   */
  private readonly menus: OpenMenu[] = []
  private readonly stop = new AbortController()
  private hoverTimer?: ReturnType<typeof setTimeout>
  private readonly aim = new PointerAim()
  /** The entry that the pointer is on. */
  private pointed?: HTMLElement

  constructor(
    private readonly host: FloatingHost,
    private readonly onClose: () => void,
  ) {
    const {page} = host
    const view = page.defaultView!
    // Capturing hears events before the text does, and also scrolling inside the page, which
    // doesn't bubble. Aborting the signal takes all listeners off together.
    const options = {capture: true, signal: this.stop.signal}
    const close = () => this.close()
    page.addEventListener("pointerdown", event => this.contains(event.target) || close(), options)
    page.addEventListener("keydown", event => this.onKeyDown(event), options)
    view.addEventListener("scroll", event => this.contains(event.target) || close(), options)
    // Captured blur events of elements pass through the window as well; only the window's own may
    // close the menu.
    for (const type of ["blur", "resize"])
      view.addEventListener(type, event => event.target === view && close(), options)
  }

  private contains(target: EventTarget | null) {
    // Scrolling and keys may come from the page as a whole.
    return Boolean((target as Element | null)?.closest?.(".qz-context-menu"))
  }

  /** @param header stands above the entries */
  openAt(x: number, y: number, lines: readonly MenuLine[], label: string, header?: HTMLElement) {
    const menu = this.createMenu(lines, label, "")
    if (header) {
      menu.root.prepend(header)
      // The buttons go behind the entries, though they stand above them. With five entries they
      // start at index 5, so the indexes that the entries' listeners hold stay right.
      menu.items = [...menu.items, ...buttonsIn(header)]
    }
    // Placed only after the header is in, when the menu has its full size.
    placeInWindow(menu.root, x, y)
  }

  private createMenu(lines: readonly MenuLine[], label: string, className: string): OpenMenu {
    const {page} = this.host
    const root = createFloating(this.host, `qz-context-menu ${className}`)
    root.setAttribute("role", "menu")
    root.ariaLabel = label
    // A press would otherwise move the focus and the selection out of the text.
    root.addEventListener("mousedown", event => event.preventDefault())
    root.addEventListener("contextmenu", event => event.preventDefault())
    const list = createPart(page, "qz-context-menu-list")
    const items: Entry[] = []
    for (const line of lines) {
      if (line === "separator") {
        const separator = createPart(page, "qz-context-menu-separator")
        separator.setAttribute("role", "separator")
        list.append(separator)
        continue
      }
      const element = this.createItem(line)
      items.push({...line, element})
      list.append(element)
    }
    root.append(list)
    const menu: OpenMenu = {root, items, active: -1}
    for (const [index, {element}] of items.entries()) {
      element.addEventListener("pointermove", event => {
        // Looked up on every move, since a submenu may have opened or closed since the last one.
        const submenu = this.menus[this.menus.indexOf(menu) + 1]
        this.aim.move(event, submenu?.root, () => this.hover(menu, index))
      })
      element.addEventListener("pointerleave", () => {
        this.pointed = undefined
      })
      element.addEventListener("click", () => this.choose(menu, index))
    }
    this.menus.push(menu)
    return menu
  }

  private createItem({label, icon = "", shortcut = "", isDisabled, isActive, children}: MenuItem) {
    const {page} = this.host
    const iconCell = createPart(page, "qz-context-menu-icon")
    // Markup is told from letters by its first character, so a label-like text must not come in
    // here starting with "<".
    if (icon.startsWith("<")) iconCell.innerHTML = icon
    else iconCell.textContent = icon
    iconCell.ariaHidden = "true"
    const arrow = createPart(
      page,
      "qz-context-menu-arrow",
      children ? arrows.child : isActive ? arrows.active : "",
    )
    arrow.ariaHidden = "true"
    const item = createPart(
      page,
      "qz-context-menu-item",
      iconCell,
      createPart(page, "qz-context-menu-label", label),
      createPart(page, "qz-context-menu-shortcut", shortcut),
      arrow,
    )
    // False counts as a state too: the entry is then a radio item that is not checked.
    item.setAttribute("role", isActive === undefined ? "menuitem" : "menuitemradio")
    if (isActive !== undefined) item.ariaChecked = String(isActive)
    if (children) item.ariaHasPopup = "menu"
    // The item is no native control and still gets clicks when disabled; choose turns them away.
    item.ariaDisabled = String(isDisabled === true)
    item.dataset.disabled = String(isDisabled === true)
    item.dataset.active = String(isActive === true)
    return item
  }

  /** Makes an entry the one that keys act on. */
  private activate(menu: OpenMenu, index: number) {
    menu.active = index
    for (const [each, {element}] of menu.items.entries())
      element.toggleAttribute("data-highlighted", each === index)
    // An index of -1 finds no element, and all highlights are gone.
    menu.items[index]?.element.scrollIntoView({block: "nearest"})
    this.tellReader()
  }

  /** The focus stays where it is: a screen reader hears of the entry through it. */
  private tellReader() {
    const focused = this.host.page.activeElement
    const menu = this.menus.at(-1)
    const element = menu?.items[menu.active]?.element
    // With nothing highlighted in the topmost menu, the reader must not be left pointing to an
    // older entry.
    if (!element) return focused?.removeAttribute("aria-activedescendant")
    element.id ||= `qz-menu-${crypto.randomUUID()}`
    focused?.setAttribute("aria-activedescendant", element.id)
  }

  /**
   * Highlights at once in the topmost menu, but opens only after the delay. Below an open submenu
   * the highlight waits as well, so the submenu's own entry stays marked until then.
   */
  private hover(menu: OpenMenu, index: number) {
    const {element} = menu.items[index]!
    // Further moves on the same entry must not restart the timer, or a moving hand would never
    // open it.
    if (this.pointed === element) return
    this.pointed = element
    clearTimeout(this.hoverTimer)
    // Back from a submenu: its entry is still the open one.
    if (menu.active === index && menu !== this.menus.at(-1)) return
    if (menu === this.menus.at(-1)) this.activate(menu, index)
    const open = () => {
      // Comes before activate, which tells the reader about the topmost menu.
      this.closeAbove(menu)
      this.activate(menu, index)
      this.openChildren(menu, false)
    }
    this.hoverTimer = setTimeout(open, hoverDelay)
  }

  /**
   * Returns whether a submenu was opened, so that a key can do something else when there is none.
   */
  private openChildren(menu: OpenMenu, byKey: boolean): boolean {
    const item = menu.items[menu.active]
    if (!item?.children || item.isDisabled) return false
    // Also clears the open marks of this menu, so it has to run before the new one is set.
    this.closeAbove(menu)
    item.element.dataset.open = "true"
    const submenu = this.createMenu(item.children, item.label!, "qz-context-submenu")
    placeBeside(submenu.root, menu.root, item.element)
    // In a long list the present choice may lie out of view. It is brought into sight but not
    // highlighted.
    submenu.items.find(({isActive}) => isActive)?.element.scrollIntoView({block: "nearest"})
    if (byKey) this.move(submenu, 1)
    return true
  }

  /**
   * Removes all menus over the given one. With three open, the first has index 0, so splice(1)
   * takes the other two.
   */
  private closeAbove(menu: OpenMenu) {
    const depth = this.menus.indexOf(menu) + 1
    for (const {root} of this.menus.splice(depth)) root.remove()
    for (const {element} of menu.items) delete element.dataset.open
  }

  private choose(menu: OpenMenu, index: number) {
    this.stopPointing()
    const item = menu.items[index]!
    if (item.isDisabled) return
    // Menu lines alone have click listeners from createMenu; a button gets here by key.
    if (isButton(item)) return this.press(item)
    if (item.children) {
      // Hovering has opened this submenu already; a click must not build it a second time.
      if (menu.active === index && item.element.dataset.open) return
      this.activate(menu, index)
      this.openChildren(menu, false)
      return
    }
    // Closes first, so that what the action causes no longer meets the menu's listeners.
    this.close()
    item.run?.()
  }

  /**
   * A waiting hover would otherwise take the highlight back after a key or a click.
   */
  private stopPointing() {
    clearTimeout(this.hoverTimer)
    this.aim.stop()
  }

  /** Presses a button by key, and goes into the palette that it opens. */
  private press({element}: Entry) {
    // The index that a palette would get: with only the main menu open it is 1. If the click opens
    // none, nothing is there.
    const depth = this.menus.length
    element.click()
    const opened = this.menus[depth]
    if (opened) this.move(opened, 1)
  }

  /** Opens a palette below a button of the menu's header; closes it when it is that button's. */
  togglePalette(button: HTMLElement, create: () => HTMLElement) {
    const [menu] = this.menus
    // Read before closeAbove, which deletes this mark.
    const wasOpen = button.dataset.open === "true"
    this.closeAbove(menu!)
    if (wasOpen) return
    this.activate(
      menu!,
      menu!.items.findIndex(({element}) => element === button),
    )
    const root = create()
    button.dataset.open = "true"
    const {left, bottom} = button.getBoundingClientRect()
    placeInWindow(root, left, bottom + 4)
    // On the stack, the palette gets the keys and is removed like any submenu.
    this.menus.push({root, items: buttonsIn(root), active: -1})
  }

  // ---- Keys

  /** Goes to the next entry that can be chosen, and around at the ends. */
  private move(menu: OpenMenu, step: 1 | -1, start = menu.active) {
    const {length} = menu.items
    // Going up from nothing starts at 0, so of five items the next is 4. From -1 it would be 3,
    // and the last would be skipped.
    let index = start < 0 && step < 0 ? 0 : start
    // One round at most: if no item can be chosen, the highlight stays.
    for (let count = 0; count < length; count++) {
      index = (index + step + length) % length
      const item = menu.items[index]!
      // In the main menu the buttons are passed over; in a palette the first item is a button, so
      // they count.
      const isInHeader = isButton(item) && !isButton(menu.items[0]!)
      if (!item.isDisabled && !isInHeader) return this.activate(menu, index)
    }
  }

  /** Goes to what stands nearest in a direction. Only buttons stand side by side. */
  private moveBeside(menu: OpenMenu, x: -1 | 0 | 1, y: -1 | 0 | 1): boolean {
    const active = menu.items[menu.active]
    if (!active || (x && !isButton(active))) return false
    const from = centreOf(active)
    // Scores each item by its distance ahead plus its offset aside. Going right from (100, 50), a
    // button at (130, 51) scores 31; one at (130, 80) is in another row and is out. The item
    // itself has 0 ahead and is out too.
    const distances = menu.items.map(entry => {
      const to = centreOf(entry)
      const [across, down] = [to.x - from.x, to.y - from.y]
      const ahead = across * x + down * y
      const aside = Math.abs(x ? down : across)
      return entry.isDisabled || ahead < 2 || (x && aside > 2) ? Infinity : ahead + aside
    })
    const least = Math.min(...distances)
    if (least === Infinity) return false
    this.activate(menu, distances.indexOf(least))
    return true
  }

  private onKeyDown(event: KeyboardEvent) {
    const menu = this.menus.at(-1)
    if (!menu || event.isComposing || /^(?:Control|Shift|Alt|Meta)$/.test(event.key)) return
    // Not prevented, so the shortcut still reaches the text after the menu has closed.
    if (event.ctrlKey || event.metaKey || event.altKey) return this.close()
    // Keys without a meaning here are held back too, so nothing is typed while the menu is open.
    event.preventDefault()
    event.stopImmediatePropagation()
    this.stopPointing()
    // In each pair the second step runs only when the first found nothing to do: ArrowRight moves
    // among buttons, and on an entry opens its submenu.
    const keys: Record<string, () => void> = {
      ArrowDown: () => this.moveBeside(menu, 0, 1) || this.move(menu, 1),
      ArrowUp: () => this.moveBeside(menu, 0, -1) || this.move(menu, -1),
      // Starting one before the first or one after the last makes the first step land on the end
      // itself, or on the nearest item that can be chosen.
      Home: () => this.move(menu, 1, -1),
      End: () => this.move(menu, -1, menu.items.length),
      ArrowRight: () => this.moveBeside(menu, 1, 0) || this.openChildren(menu, true),
      ArrowLeft: () => this.moveBeside(menu, -1, 0) || this.leaveSubmenu(),
      Enter: () => this.openChildren(menu, true) || (menu.active >= 0 && this.choose(menu, menu.active)),
      " ": () => keys.Enter!(),
      Escape: () => this.close(),
      Tab: () => this.close(),
    }
    keys[event.key]?.()
  }

  private leaveSubmenu() {
    const parent = this.menus.at(-2)
    if (!parent) return
    // The parent kept its active index, so its entry is highlighted still and only the reader
    // needs telling.
    this.closeAbove(parent)
    this.tellReader()
  }

  close() {
    // Several events may close the same menu; the aborted signal makes the later calls do nothing,
    // and onClose runs once.
    if (this.stop.signal.aborted) return
    this.stop.abort()
    this.stopPointing()
    for (const {root} of this.menus.splice(0)) root.remove()
    // The stack is empty by now, so this removes the reference to the removed entry.
    this.tellReader()
    this.onClose()
  }
}
