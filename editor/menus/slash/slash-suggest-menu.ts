/*
 * Frames several grid menus as one scrolling popup and places it by an anchor in the text. One
 * group at a time has the keyboard, by curCompIndex; keys that run over a group's edge and pointer
 * moves shift that index through enterGroup, which clears the other groups. A row's children open
 * beside the menu where there is room, else in a page that takes the place of the groups. The
 * anchor must be attached before show. Filtering and key handling report the active item through
 * onActiveChange.
 */
import {
  autoUpdate,
  computePosition,
  flip,
  offset,
  type Placement,
  shift,
  size,
  type VirtualElement,
} from "@floating-ui/dom"
import {createFloating, createPart, type FloatingHost} from "../floating"
import {PointerAim} from "../pointer-aim"
import type {SlashEntry} from "./entries"
import type {GridMenu, MenuCoordinate, MenuEntry} from "./grid-menu"
import {SimpleSelect} from "./simple-select"
import {SingleColumnMenu, type SlashMenuItem} from "./single-column-menu"

interface SlashMenuGroup {
  label: string
  subMenu: GridMenu
}

const margin = 8
/** Between the menu and a side list, with that list's own margin. */
const sideGap = 18

const menuKeys = new Set([
  "ArrowUp",
  "ArrowDown",
  "ArrowLeft",
  "ArrowRight",
  "Enter",
  "Home",
  "End",
  "PageUp",
  "PageDown",
])

/**
 * What closeInlineSubmenu needs to put the menu back; scrollTop is the menu's own position from
 * before.
 */
interface SubPage {
  pane: HTMLElement
  list: SimpleSelect<SlashEntry>
  scrollTop: number
}

/** The slash menu's frame: labelled groups one above the other, below the place in the text where they open. */
export class SlashSuggestMenu {
  readonly root: HTMLElement
  private readonly main: HTMLElement
  private readonly sections: HTMLElement[]
  /**
   * Points into groups and sections alike, as both have the same order.
   */
  private curCompIndex = 0
  private trigger?: VirtualElement
  private cleanup?: () => void
  private submenu?: SubPage
  private readonly aim = new PointerAim()
  /** Shows what fits the typed text. */
  onFilter?: (text: string) => void
  /** The item that keys act on has become another one. */
  onActiveChange?: (item: HTMLElement | undefined) => void

  constructor(
    private readonly host: FloatingHost,
    readonly groups: readonly SlashMenuGroup[],
    private readonly onSelect: (entry: MenuEntry) => void,
    readonly onClose: () => void,
  ) {
    const {page} = host
    this.root = createFloating(host, "qz-slash-suggest-menu hide")
    this.root.setAttribute("role", "listbox")
    this.sections = groups.map(group => this.createSection(group))
    this.main = createPart(page, "qz-slash-menu-main", ...this.sections)
    this.root.append(this.main)
    // The editor keeps the caret.
    this.root.addEventListener("mousedown", event => event.preventDefault())
    // The pointing is passed as a callback, so that it can be held back while the pointer crosses
    // other rows on its way to the open side list.
    this.root.addEventListener("pointermove", event =>
      this.aim.move(event, this.currentRow?.sideList, () => this.point(event.target as Element)),
    )
    this.root.addEventListener("pointerleave", () => {
      this.aim.stop()
      // With a delay, since the pointer may be heading for the side list.
      this.currentRow?.foldSoon()
    })
    // Captured at the page, so a press is noticed even if a handler at its target stops the event.
    // Removing it in destory takes the same function and flag.
    page.addEventListener("pointerdown", this.onPress, true)
    this.init()
  }

  private createSection({label, subMenu}: SlashMenuGroup) {
    const {page} = this.host
    const section = createPart(
      page,
      "qz-slash-menu-section",
      createPart(page, "qz-slash-menu-label", label),
      subMenu.root,
    )
    section.setAttribute("role", "group")
    section.ariaLabel = label
    // These assignments replace earlier callbacks, so a grid can serve only one frame.
    subMenu.onItemSelect = entry => this.onSelect(entry)
    subMenu.onDownLeave = at => this.leaveGroup(1, at)
    subMenu.onUpLeave = at => this.leaveGroup(-1, at)
    return section
  }

  get current(): GridMenu {
    return this.groups[this.curCompIndex]!.subMenu
  }

  private get currentRow(): SlashMenuItem | undefined {
    // Undefined for any other kind of grid, and whatever concerns side lists is then skipped.
    return this.current instanceof SingleColumnMenu ? this.current.current : undefined
  }

  section(index: number): HTMLElement {
    return this.sections[index]!
  }

  /** Moves the keyboard to a group; the other groups have nothing selected. */
  enterGroup(index: number, at?: MenuCoordinate) {
    this.curCompIndex = index
    for (const [each, {subMenu}] of this.groups.entries()) if (each !== index) subMenu.clearState()
    // Callers that select a row themselves right afterwards leave it out.
    if (at) this.current.setCoord(at)
  }

  private point(target: Element) {
    const index = this.sections.findIndex(section => section.contains(target))
    // Between the sections, or on a sub-page, the pointer changes no selection.
    if (index < 0) return
    if (index !== this.curCompIndex) this.enterGroup(index)
    this.current.point(target)
  }

  private leaveGroup(step: 1 | -1, at: MenuCoordinate) {
    const {length} = this.groups
    // Goes round and passes over hidden groups. With three groups, going up from 0 gives (0 - 1 +
    // 3) % 3 = 2, and 1 if group 2 is hidden; adding the length keeps the remainder from going
    // negative. The loop needs one visible section to stop at, and SlashCommands passes no keys to
    // an empty menu.
    let index = this.curCompIndex
    do index = (index + step + length) % length
    while (this.section(index).hidden)
    this.enterGroup(index, at)
    if (index === 0) this.scrollToTop()
  }

  /** Readies the menu for being opened. */
  init() {
    this.enterGroup(0, {rowIndex: 0, colIndex: 0})
  }

  scrollToTop() {
    this.root.scrollTop = 0
  }

  filter(text: string) {
    // A sub-page hides the groups, which have to show again for the filtered result to be seen.
    this.closeInlineSubmenu()
    this.onFilter?.(text)
    this.tellActive()
  }

  private tellActive() {
    // The grid still has the parent row selected under a sub-page, so the list's item takes
    // precedence.
    this.onActiveChange?.(this.submenu ? this.submenu.list.activeItem : this.current.activeItem)
  }

  // ---- Place

  attach(trigger: VirtualElement) {
    this.trigger = trigger
  }

  /** Whether nothing fits the typed text. */
  get isEmpty() {
    return this.sections.every(({hidden}) => hidden)
  }

  get isVisible() {
    return !this.root.classList.contains("hide")
  }

  async show() {
    const {root, trigger} = this
    if (!trigger) throw new Error("Dropdown not attached")
    root.classList.remove("hide")
    this.scrollToTop() // what is hidden can't scroll
    this.cleanup?.()
    // Waits for the first placement only. autoUpdate calls place at once and again at later
    // changes, but a promise settles once, so later results are ignored here.
    await new Promise<void>((resolve, reject) => {
      this.cleanup = autoUpdate(trigger, root, () => this.place(trigger).then(resolve, reject))
    })
  }

  private async place(trigger: VirtualElement) {
    const {root} = this
    const {left, right} = this.horizontalBounds()
    // As high as it would like to be: else it would go on fitting where it was squeezed in.
    root.style.removeProperty("--qz-slash-available-height")
    // Set before measuring, because the width can change the height. Bounds of 100 and 500 give
    // 400 - 16 = 384; very narrow ones give 0 and not a negative length.
    root.style.setProperty("--qz-slash-available-width", `${Math.max(0, right - left - 2 * margin)}px`)
    const {x, y} = await computePosition(trigger, root, {
      strategy: "fixed",
      placement: "bottom-start",
      middleware: [
        offset(6),
        flip({padding: margin, fallbackPlacements: ["top-start"]}),
        shift({padding: margin}),
        size({
          padding: margin,
          // As size comes after flip, this is the height on the side that was chosen.
          apply: ({availableHeight}) =>
            root.style.setProperty("--qz-slash-available-height", `${Math.max(0, availableHeight)}px`),
        }),
      ],
    })
    // Shift keeps the menu within the viewport, this also keeps it within the editor. With bounds
    // of 100 and 500 and a width of 300, left lies between 108 and 192. If the menu is too wide,
    // the left edge wins.
    const lastLeft = right - margin - root.offsetWidth
    root.style.left = `${Math.max(left + margin, Math.min(x, lastLeft))}px`
    root.style.top = `${y}px`
  }

  /** The text has scrolled within the anchor's element, which the positioner doesn't watch. */
  follow() {
    if (this.isVisible && this.trigger) void this.place(this.trigger)
  }

  private windowBounds() {
    const {visualViewport, innerWidth} = this.host.page.defaultView!
    // When the page is zoomed by pinching, the visible part may begin to the right of 0: an offset
    // of 50 and a width of 300 give 50 to 350.
    const left = visualViewport?.offsetLeft ?? 0
    return {left, right: left + (visualViewport?.width ?? innerWidth)}
  }

  /** The menu stays within the editor, as far as that shows. */
  private horizontalBounds() {
    const shown = this.windowBounds()
    const editor = this.trigger?.contextElement?.getBoundingClientRect()
    // Without an element, with no width or wholly out of sight, the editor gives no usable bounds,
    // and the window's count instead.
    if (!editor?.width || editor.right <= shown.left || editor.left >= shown.right) return shown
    return {left: Math.max(shown.left, editor.left), right: Math.min(shown.right, editor.right)}
  }

  hide() {
    this.aim.stop()
    // Brings the groups back now, so the next opening doesn't begin on a sub-page.
    this.closeInlineSubmenu()
    this.cleanup?.()
    this.cleanup = undefined
    this.root.classList.add("hide")
    for (const {subMenu} of this.groups) if (subMenu instanceof SingleColumnMenu) subMenu.current?.fold()
    // Lets the owner drop its reference to an item that no longer shows.
    this.onActiveChange?.(undefined)
  }

  destory() {
    this.hide()
    this.root.remove()
    this.host.page.removeEventListener("pointerdown", this.onPress, true)
    for (const {subMenu} of this.groups) if (subMenu instanceof SingleColumnMenu) subMenu.destory()
  }

  /**
   * A field and not a method, because adding and removing the listener need the same function,
   * already bound to this.
   */
  private readonly onPress = ({target}: Event) => {
    // Side lists have a root of their own, hence the second selector. A target without closest,
    // such as the document, counts as outside.
    if (this.isVisible && !(target as Element).closest?.(".qz-slash-suggest-menu, .qz-simple-select"))
      this.onClose()
  }

  // ---- Lists beside the menu, or in its place

  /**
   * Says on which side of the menu a row's list has room, be it beyond the editor. Without any, it opens in the menu's
   * place.
   */
  placeSubmenu(
    groupMenu: SingleColumnMenu,
    item: SlashMenuItem,
    focus: boolean,
    backLabel: string,
  ): Placement | undefined {
    const isTouch = this.host.page.defaultView!.matchMedia("(pointer: coarse)").matches
    const menu = this.root.getBoundingClientRect()
    // With a coarse pointer no side is tried, however much room there is.
    if (!isTouch) {
      // A list 200 wide needs 218. For a menu from 300 to 620, a window of 1000 leaves 380 on the
      // right, which will do. A window of 800 leaves only 180 there, so the list goes to the left,
      // where there are 300.
      const need = item.measureSideWidth() + sideGap
      const {left, right} = this.windowBounds()
      if (right - menu.right >= need) return "right-start"
      if (menu.left - left >= need) return "left-start"
    }
    item.fold()
    // Mere pointing must not replace the whole menu; a click or a key may.
    if (focus) this.openInlineSubmenu(groupMenu, item, backLabel)
    return undefined
  }

  private openInlineSubmenu(groupMenu: SingleColumnMenu, item: SlashMenuItem, backLabel: string) {
    const {page} = this.host
    const {label, children = []} = item.option
    // A click can come from a group that doesn't have the keyboard. Selecting group and row first
    // means that closing the page leads back to this row.
    this.enterGroup(this.groups.findIndex(({subMenu}) => subMenu === groupMenu))
    groupMenu.select(item)
    // Read while the groups still show, as hiding them can shorten the content and change the
    // position.
    const scrollTop = this.root.scrollTop
    const back = page.createElement("button")
    Object.assign(back, {type: "button", tabIndex: -1, textContent: backLabel})
    back.className = "qz-slash-subpage-back"
    back.addEventListener("click", () => this.closeInlineSubmenu())
    const title = page.createElement("span")
    title.className = "qz-slash-subpage-title"
    title.textContent = label
    const pane = createPart(
      page,
      "qz-slash-subpage",
      createPart(page, "qz-slash-subpage-header", back, title),
    )
    const list = new SimpleSelect(
      this.host,
      children,
      entry => this.onSelect(entry),
      () => this.closeInlineSubmenu(),
    )
    this.main.hidden = true
    this.root.append(pane)
    list.showInside(pane)
    list.setActive(0)
    this.scrollToTop()
    // Must be set before tellActive, which would otherwise report the row and not the list's first
    // item.
    this.submenu = {pane, list, scrollTop}
    this.tellActive()
  }

  private closeInlineSubmenu(): boolean {
    const {submenu} = this
    if (!submenu) return false
    this.submenu = undefined
    submenu.list.destory()
    submenu.pane.remove()
    this.main.hidden = false
    // The groups have to show again first, or the position would be cut to the shorter content.
    this.root.scrollTop = submenu.scrollTop
    return true
  }

  /** Closes what is open beside the groups. Answers whether anything was. */
  closeSubmenu(): boolean {
    // A page goes first, and then the row isn't touched. A side list that only the pointer opened
    // folds too but answers false, so Escape goes on to close the menu.
    const closed = this.closeInlineSubmenu() || (this.currentRow?.fold() ?? false)
    if (closed) this.tellActive()
    return closed
  }

  // ---- Keys

  handleKeyDown(event: KeyboardEvent) {
    // The key goes to the innermost place that has the keyboard: the page, then the side list,
    // then the grid.
    if (this.submenu) this.submenu.list.handleKeyDown(event)
    else if (this.currentRow?.isInSelectComp) this.currentRow.handleKeyDown(event)
    else if (menuKeys.has(event.key)) this.current.onKeyDown(event)
    // If the key made a choice that hid the menu, hide has already reported that nothing is
    // active.
    if (this.isVisible) this.tellActive()
  }
}
