/*
 * Turns options into a one-column grid of rows, where a row with children opens a SimpleSelect
 * beside it. The grid keeps the selected index; a row keeps whether the keyboard is in its side
 * list and, while it is, passes keys on to that list. Choices from rows and lists alike end in the
 * menu's onItemSelect. Before a list opens, the row asks placeSubmenu for a side, and that
 * callback may refuse. Leaving with the pointer folds a list after a delay, highlighting another
 * row folds it at once.
 */
import type {Placement} from "@floating-ui/dom"
import {createPageElement} from "../../elements"
import {createPart, type FloatingHost} from "../floating"
import type {SlashEntry, SlashMenuOption} from "./entries"
import {GridMenu} from "./grid-menu"
import {SimpleSelect} from "./simple-select"

/** Between the menu and a list beside it, the pointer is on neither. */
const foldDelay = 400
const iconSize = 22

/** One row. Its children open in a list beside it. */
export class SlashMenuItem {
  readonly root: HTMLElement
  /** The keyboard works in the side list. */
  isInSelectComp = false
  /**
   * Made by getSelect on first use and then kept, so a row whose list was never asked for has
   * none.
   */
  private selectComp?: SimpleSelect<SlashEntry>
  private foldTimer?: ReturnType<typeof setTimeout>

  constructor(
    private readonly host: FloatingHost,
    readonly option: SlashMenuOption,
    private readonly parent: SingleColumnMenu,
  ) {
    const {page} = host
    const {key, label, desc, shortcut, svg} = option
    const icon = createPageElement("vk-svg")
    Object.assign(icon, {svg, width: iconSize, height: iconSize})
    const text = createPart(
      page,
      "qz-slash-item-text",
      createPart(page, "qz-slash-item-title", label),
      createPart(page, "qz-slash-item-desc", desc),
    )
    this.root = createPart(
      page,
      "qz-single-submenu-item",
      icon,
      text,
      createPart(page, "qz-slash-item-shortcut", shortcut),
    )
    this.root.dataset.key = key
    this.root.setAttribute("role", "option")
    this.root.ariaLabel = desc ? `${label}, ${desc}` : label
    this.root.addEventListener("click", () => this.activate())
    if (!this.hasChildren()) return
    this.root.ariaHasPopup = "listbox"
    this.root.append(createPart(page, "qz-slash-item-arrow", "›"))
  }

  hasChildren() {
    // An empty array of children still counts.
    return this.option.children !== undefined
  }

  get activeItem(): HTMLElement | undefined {
    return this.isInSelectComp ? this.selectComp?.activeItem : undefined
  }

  /** The list that is open beside the row. */
  get sideList(): HTMLElement | undefined {
    return this.selectComp?.isVisible ? this.selectComp.root : undefined
  }

  private activate() {
    // A click or a key takes the keyboard into the list; pointing at the row opens it without
    // that.
    if (this.hasChildren()) return this.expandRight(true)
    const {key, label} = this.option
    this.parent.onItemSelect?.({key, label})
  }

  /** The pointer has left for somewhere else, or for the side list. */
  foldSoon() {
    clearTimeout(this.foldTimer)
    // A list that the keyboard is in stays open when the pointer leaves.
    if (!this.isInSelectComp) this.foldTimer = setTimeout(() => this.fold(), foldDelay)
  }

  private getSelect(): SimpleSelect<SlashEntry> {
    if (!this.selectComp) {
      // The last callback only clears the flag, because the list has already hidden itself when it
      // calls it.
      const select = new SimpleSelect(
        this.host,
        this.option.children!,
        child => this.parent.onItemSelect?.(child),
        () => (this.isInSelectComp = false),
      )
      // Reaching the list within the 400 ms stops the fold that leaving the menu began; leaving
      // the list starts it anew.
      select.root.addEventListener("pointerenter", () => clearTimeout(this.foldTimer))
      select.root.addEventListener("pointerleave", () => this.foldSoon())
      this.selectComp = select
    }
    return this.selectComp
  }

  /** The pointer is on the row. */
  point() {
    // With the keyboard in the list, expandRight would clear isInSelectComp and the active child
    // just because the pointer moved over the row.
    if (!this.hasChildren() || this.isInSelectComp) return
    if (this.sideList) clearTimeout(this.foldTimer)
    else this.expandRight()
  }

  measureSideWidth() {
    return this.getSelect().measureSideWidth()
  }

  /** Opens the side list. @param focus the keyboard goes into it */
  expandRight(focus = false) {
    clearTimeout(this.foldTimer)
    // Asked before anything changes here: the callback may fold this row or show the children
    // elsewhere, and then the state it left must stand.
    const placement = this.parent.placeSubmenu(this, focus)
    if (!placement) return
    const select = this.getSelect()
    this.isInSelectComp = focus
    // The list is reused, so -1 clears what was active the last time; 0 gives the keyboard its
    // first child.
    select.setActive(focus ? 0 : -1)
    select.showBeside(this.root, placement)
  }

  handleKeyDown(event: KeyboardEvent) {
    if (this.isInSelectComp) this.selectComp!.handleKeyDown(event)
    else if (event.key === "Enter" || (event.key === "ArrowRight" && this.hasChildren())) this.activate()
  }

  /** Closes the side list. Answers whether the keyboard was in it. */
  fold(): boolean {
    // A fold still pending could otherwise close a list that is opened later.
    clearTimeout(this.foldTimer)
    // Read before it is cleared: closeSubmenu learns from the answer whether Escape has been used
    // up.
    const wasInside = this.isInSelectComp
    this.isInSelectComp = false
    this.selectComp?.hide()
    return wasInside
  }

  destory() {
    clearTimeout(this.foldTimer)
    this.selectComp?.destory()
  }
}

/** A list of rows. */
export class SingleColumnMenu extends GridMenu {
  /**
   * In the same order as items, so selectedIndex serves for both.
   */
  private comps: SlashMenuItem[] = []
  /** Says where a row's side list goes; nothing when it can't open beside the row. */
  placeSubmenu: (item: SlashMenuItem, focus: boolean) => Placement | undefined = () => "right-start"

  constructor(
    private readonly host: FloatingHost,
    options: readonly SlashMenuOption[],
  ) {
    super(createPart(host.page, "qz-single-col-sub-menu"), 1)
    this.setItems(options)
  }

  /** The row that keys act on. */
  get current(): SlashMenuItem | undefined {
    return this.comps[this.selectedIndex]
  }

  override get activeItem() {
    // While the keyboard is in a side list, the active element is a child there; otherwise the row
    // gives undefined and the grid's own answer counts.
    return this.current?.activeItem ?? super.activeItem
  }

  setItems(options: readonly SlashMenuOption[]) {
    // Replacing the root's children would not end the old rows' timers or positioning.
    this.destory()
    this.comps = options.map(option => new SlashMenuItem(this.host, option, this))
    this.items = this.comps.map(({root}) => root)
    this.root.replaceChildren(...this.items)
    // With no rows the index is -1, which makes current undefined.
    this.selectedIndex = options.length ? 0 : -1
  }

  override point(target: Element) {
    super.point(target)
    // Read after super.point, which may have selected another row. A target outside that row opens
    // nothing.
    if (this.current?.root.contains(target)) this.current.point()
  }

  override highlightSelected() {
    // Folding the others leaves at most the selected row's list open.
    for (const [index, item] of this.comps.entries()) if (index !== this.selectedIndex) item.fold()
    super.highlightSelected()
  }

  select(item: SlashMenuItem) {
    this.selectedIndex = this.comps.indexOf(item)
    this.highlightSelected()
  }

  protected override handleEnter(event: KeyboardEvent) {
    this.current?.handleKeyDown(event)
  }

  protected override handlerRight(event: KeyboardEvent) {
    // On a row without children, ArrowRight moves on as ArrowDown does, and ArrowLeft always moves
    // back as ArrowUp does.
    if (this.current?.hasChildren()) this.current.handleKeyDown(event)
    else super.handlerDown(event)
  }

  protected override handlerLeft(event: KeyboardEvent) {
    super.handlerUp(event)
  }

  override hide() {
    for (const item of this.comps) item.fold()
    super.hide()
  }

  destory() {
    for (const item of this.comps) item.destory()
  }
}
