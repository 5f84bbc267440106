/*
 * Builds a grid of clickable options from a list of entries and reports the chosen one through
 * onItemSelect. Entries and elements are kept in two arrays with the same order, so the index that
 * the keyboard moves in the base class also finds the entry for Enter. A click and Enter both end
 * in choose. Unlike in the base class, left and right run on across row ends and leave the grid
 * only at its first and last item.
 */
import {iconMarkup} from "../../elements"
import {createPart} from "../floating"
import {GridMenu, type MenuEntry} from "./grid-menu"

/**
 * Both additions are optional: without a title the label serves as tooltip and accessible name,
 * and without an icon the item holds just its label.
 */
interface ChipEntry extends MenuEntry {
  /** What the chip means, where the label is short for it. */
  title?: string
  /** SVG markup. */
  icon?: string
}

/** A grid of chips or symbols. */
export class MultiColumnMenu extends GridMenu {
  /**
   * Parallel to items: handleEnter reads it with selectedIndex, so both have to be replaced
   * together, as setItems does.
   */
  private entries: readonly ChipEntry[] = []

  constructor(
    private readonly page: Document,
    {colNum, data, className}: {colNum: number; data: readonly ChipEntry[]; className: string},
  ) {
    super(createPart(page, `qz-many-col-submenu ${className}`), colNum)
    // Gives the style sheet the same column count that the arrow keys reckon with; if the two
    // differed, up and down would not follow the visible columns.
    this.root.style.setProperty("--col-num", String(colNum))
    // Has to follow super, which creates root; the field initialiser of entries also runs only
    // once super has returned.
    this.setItems(data)
  }

  /**
   * Can be called again to swap the contents. The old elements go, and their click listeners with
   * them.
   */
  setItems(entries: readonly ChipEntry[]) {
    this.entries = entries
    this.items = entries.map(entry => this.createItem(entry))
    this.root.replaceChildren(...this.items)
    // An old index would point at an unrelated entry. The new elements carry no active class yet,
    // so no highlighting is needed.
    this.selectedIndex = -1
  }

  private createItem(entry: ChipEntry) {
    const item = createPart(this.page, "qz-many-col-submenu-item")
    item.setAttribute("role", "option")
    item.dataset.key = entry.key
    item.title = entry.title ?? entry.label
    item.ariaLabel = item.title
    if (entry.icon) {
      const icon = this.page.createElement("span")
      icon.className = "qz-many-col-item-icon"
      icon.innerHTML = iconMarkup(entry.icon, true)
      item.append(icon)
    }
    const label = this.page.createElement("span")
    label.className = "qz-many-col-item-label"
    // Set as text, so a symbol such as < shows as itself, while the icon above is parsed as
    // markup.
    label.textContent = entry.label
    item.append(label)
    item.addEventListener("click", () => this.choose(entry))
    return item
  }

  /**
   * Reports the title as the label where there is one, so the receiver gets the full meaning and
   * not the short text on the chip.
   */
  private choose({key, label, title = label}: ChipEntry) {
    this.onItemSelect?.({key, label: title})
  }

  protected override handleEnter() {
    const entry = this.entries[this.selectedIndex]
    if (entry) this.choose(entry)
  }

  /**
   * Steps by index and not by column: in 5 columns, index 4 goes on to 5, the start of the next
   * row. After the last item the next grid is entered at its first.
   */
  protected override handlerRight() {
    if (this.selectedIndex < this.items.length - 1) this.selectedIndex++
    else this.onDownLeave?.({rowIndex: 0, colIndex: 0})
  }

  protected override handlerLeft() {
    // Asks for the last column of the last row above. If that row is shorter, setCoord takes its
    // last item.
    if (this.selectedIndex > 0) this.selectedIndex--
    else this.onUpLeave?.({rowIndex: -1, colIndex: this.colNum - 1})
  }
}
