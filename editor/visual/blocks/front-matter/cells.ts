import {frontMatterValueText, parseFrontMatter, renderFrontMatterProperties} from "../../../markdown"
import {editorTexts, failureText} from "../../../texts"
import {focusQuietly} from "../../navigation/caret"
import {writesText} from "../../navigation/widget-keys"

type Column = "key" | "value"

/** Whose properties the cells show, and what becomes of an edit. */
export interface PropertySource {
  readonly yaml: string
  readonly isReadOnly: boolean
  readonly locale: string | undefined
  /** Writes a property's name or value into the document. Throws an error with a message for the user. */
  edit(index: number, column: Column, text: string): void
  setComposing(isComposing: boolean): void
  /** Takes the focus where no cell is left for it. */
  focus(): void
}

interface OpenCell {
  cell: HTMLElement
  input: HTMLTextAreaElement
  /** The property's name in the document. */
  name: string
  /** What the document held when it was opened. */
  original: string
  /** What was typed when it was stored last. */
  stored: string
  /** What the document holds, as it would show here; none while it is being changed from here. */
  shown?: string
}

const rowSelector = "[data-property-index]"
const cellSelector = "[data-front-matter-cell]"
const mostRows = 12
/** Milliseconds without a key after which a typed value goes into the document. */
const typingPause = 500

const columnOf = (cell: HTMLElement) => cell.dataset.frontMatterCell as Column
const indexOf = (cell: Element) => Number(cell.closest<HTMLElement>(rowSelector)!.dataset.propertyIndex)
/** The name of a row's property. */
const nameIn = (row: Element) => row.querySelector(cellSelector)!.textContent

const fitRows = (input: HTMLTextAreaElement) => {
  input.rows = Math.min(mostRows, input.value.split("\n").length)
}

/**
 * The names and values of a document's properties, each edited in its place. Cells stay while the text around them
 * changes, and the one that is being edited keeps its caret.
 */
export class PropertyCells {
  private open?: OpenCell
  private storing?: ReturnType<typeof setTimeout>

  constructor(
    private readonly body: HTMLElement,
    private readonly source: PropertySource,
  ) {
    body.addEventListener("click", event => this.onClick(event.target as Element))
    body.addEventListener("keydown", event => this.onKeyDown(event))
    body.addEventListener("focusout", event => this.onLeave(event.target))
    body.addEventListener("input", event => this.onInput(event as InputEvent))
    body.addEventListener("compositionstart", () => {
      clearTimeout(this.storing)
      source.setComposing(true)
    })
    body.addEventListener("compositionend", () => source.setComposing(false))
    this.render()
  }

  private get cells() {
    return [...this.body.querySelectorAll<HTMLElement>(cellSelector)]
  }

  /** Shows the properties as they are in the document now. */
  render() {
    const {body, source, open} = this
    const isWriting = open?.input === document.activeElement
    const fresh = document.createElement("div")
    fresh.innerHTML = renderFrontMatterProperties(source.yaml, source.locale === "en")
    if (!source.isReadOnly) this.makeEditable(fresh)
    if (open) this.placeOpenRow(open, fresh)
    // The caret would go back to where it was in the text before, and the next letters with it.
    if (isWriting && !this.open) queueMicrotask(() => source.focus())
    const cells = this.cells
    const freshCells = fresh.querySelectorAll<HTMLElement>(cellSelector)
    if (!cells.length || cells.length !== freshCells.length) {
      this.open = undefined
      return body.replaceChildren(...fresh.childNodes)
    }
    for (const [index, cell] of cells.entries()) {
      const {innerHTML, childNodes} = freshCells[index]!
      if (cell !== this.open?.cell && cell.innerHTML !== innerHTML) cell.replaceChildren(...childNodes)
    }
    if (this.open) this.followOthers(this.open)
  }

  /** Gives the row of the open cell its place among the fresh ones, when others have come or gone. */
  private placeOpenRow({cell, name}: OpenCell, fresh: HTMLElement) {
    const rows = [...fresh.querySelectorAll(rowSelector)]
    const place = rows.findIndex(row => nameIn(row) === name)
    if (place < 0) this.open = undefined
    if (place < 0 || (place === indexOf(cell) && this.cells.length === 2 * rows.length)) return
    const row = cell.closest<HTMLElement>(rowSelector)!
    for (const other of this.body.querySelectorAll(rowSelector)) if (other !== row) other.remove()
    // It is not moved itself: the keyboard would leave it.
    const copies = rows.map(row => row.cloneNode(true))
    row.before(...copies.slice(0, place))
    row.after(...copies.slice(place + 1))
    row.dataset.propertyIndex = String(place)
  }

  /** Another program or window may have changed the very text that is open. */
  private followOthers(open: OpenCell) {
    const {cell, input, stored, shown} = open
    const text = this.textOf(cell)
    if (shown === undefined || text === undefined || text === shown || input.value !== stored) return
    const caret = input.selectionEnd === stored.length ? text.length : input.selectionEnd
    open.shown = open.stored = input.value = text
    input.setSelectionRange(caret, caret)
    fitRows(input)
  }

  /** What stands in the document for a cell, as the user edits it. */
  private textOf(cell: HTMLElement): string | undefined {
    const {values, digits} = parseFrontMatter(this.source.yaml)
    const property = [...values][indexOf(cell)]
    if (!property) return undefined
    const [name, value] = property
    return columnOf(cell) === "key" ? name : (digits?.get(name) ?? frontMatterValueText(name, value))
  }

  private get texts() {
    return editorTexts(this.source.locale).frontMatter
  }

  private makeEditable(fresh: HTMLElement) {
    const {texts} = this
    for (const cell of fresh.querySelectorAll<HTMLElement>(cellSelector)) {
      cell.tabIndex = 0
      cell.setAttribute("role", "button")
      cell.title = columnOf(cell) === "key" ? texts.editName : texts.editValue
    }
    for (const tag of fresh.querySelectorAll(".qz-front-matter-tag")) {
      const button = document.createElement("button")
      button.type = "button"
      button.className = "qz-front-matter-tag-remove"
      button.textContent = "×"
      button.title = texts.removeTag.replace("{tag}", tag.textContent)
      button.setAttribute("aria-label", button.title)
      tag.append(button)
    }
  }

  private onClick(target: Element) {
    const cell = target.closest<HTMLElement>(cellSelector)
    const button = target.closest(".qz-front-matter-tag-remove")
    if (!cell || this.source.isReadOnly) return
    if (button)
      this.removeTag(cell, [...cell.querySelectorAll(".qz-front-matter-tag-remove")].indexOf(button))
    else this.edit(cell)
  }

  private edit(cell: HTMLElement) {
    const {texts} = this
    if (cell === this.open?.cell || !this.commit()) return
    const text = this.textOf(cell)
    if (text === undefined) return
    const name = nameIn(cell.closest(rowSelector)!)
    const isName = columnOf(cell) === "key"
    const input = document.createElement("textarea")
    input.className = "qz-front-matter-cell-input"
    input.spellcheck = false
    input.value = text
    input.setAttribute("aria-label", isName ? texts.name : texts.value.replace("{name}", name))
    if (name === "tags" && !isName) input.title = texts.tagsHint
    fitRows(input)
    const {value: original} = input
    this.open = {cell, input, name, original, stored: original, shown: text}
    cell.replaceChildren(input)
    focusQuietly(input)
    input.select()
  }

  /** Writes what was typed into the document. Answers false, and says why, when it can't be taken. */
  store(): boolean {
    try {
      this.write()
      return true
    } catch (error) {
      this.showError(this.open!.cell, error)
      return false
    }
  }

  private write() {
    clearTimeout(this.storing)
    const {open, source} = this
    if (!open || open.input.value === open.stored) return
    const {cell, input, name, stored, shown} = open
    const column = columnOf(cell)
    open.stored = input.value
    open.shown = undefined
    if (column === "key") open.name = input.value
    try {
      source.edit(indexOf(cell), column, input.value)
      open.shown = this.textOf(cell)
    } catch (error) {
      Object.assign(open, {name, stored, shown})
      throw error
    }
  }

  /** A value is saved like any other text, while one is at it; half a name would be another property. */
  private storeSoon() {
    clearTimeout(this.storing)
    if (this.open && columnOf(this.open.cell) === "value")
      this.storing = setTimeout(() => {
        try {
          this.write()
        } catch {
          // It is not finished, and whoever leaves it hears why it can't be taken.
        }
      }, typingPause)
  }

  /** Stores what was typed and closes the open cell. Answers false when it stays open. */
  commit(): boolean {
    if (!this.store()) return false
    this.close()
    return true
  }

  private close() {
    clearTimeout(this.storing)
    if (!this.open) return
    this.open = undefined
    this.render()
  }

  private showError(cell: HTMLElement, error: unknown) {
    this.clearError()
    const message = document.createElement("span")
    message.className = "qz-front-matter-cell-error"
    message.setAttribute("role", "alert")
    message.textContent = failureText(error, this.source.locale)
    cell.append(message)
  }

  private clearError() {
    this.body.querySelector(".qz-front-matter-cell-error")?.remove()
  }

  private removeTag(cell: HTMLElement, position: number) {
    if (!this.commit()) return
    const {source} = this
    const tags = [...cell.querySelectorAll(".qz-front-matter-tag")].map(tag => tag.firstChild!.textContent)
    try {
      source.edit(indexOf(cell), "value", tags.toSpliced(position, 1).join("\n"))
      focusQuietly(cell)
    } catch (error) {
      this.showError(cell, error)
    }
  }

  private onInput({target, isComposing}: InputEvent) {
    if (!(target instanceof HTMLTextAreaElement)) return
    this.clearError()
    fitRows(target)
    if (!isComposing) this.storeSoon()
  }

  /** Who turns to another program goes on typing afterwards. */
  private onLeave(left: EventTarget | null) {
    if (left !== this.open?.input) return
    if (this.open.input.ownerDocument.hasFocus()) this.commit()
    else this.store()
  }

  private onKeyDown(event: KeyboardEvent) {
    const cell = (event.target as Element).closest<HTMLElement>(cellSelector)
    if (!cell || event.isComposing || event.ctrlKey || event.metaKey || event.altKey) return
    const isHandled = cell === this.open?.cell ? this.runInputKey(event, cell) : this.runCellKey(event, cell)
    if (isHandled) event.preventDefault()
    if (isHandled || cell === this.open?.cell) event.stopPropagation()
  }

  /** Opens a cell with the caret behind its text. */
  private goOn(cell: HTMLElement) {
    this.edit(cell)
    const {open} = this
    if (open?.cell === cell) open.input.setSelectionRange(open.stored.length, open.stored.length)
  }

  private runCellKey(event: KeyboardEvent, cell: HTMLElement): boolean {
    const {key, target} = event
    if (target !== cell) return false
    // The browser then puts the letter there.
    if (writesText(event) && !this.source.isReadOnly) this.goOn(cell)
    if (key === "Escape") this.source.focus()
    else if (key === "Enter" || key === " ") this.edit(cell)
    else return false
    return true
  }

  /** Gives up what was typed since the cell was opened. */
  private cancel() {
    const {input, original} = this.open!
    input.value = original
    this.commit()
  }

  private runInputKey({key, shiftKey}: KeyboardEvent, cell: HTMLElement): boolean {
    if (key === "Escape") this.cancel()
    else if ((key === "Enter" && !shiftKey) || key === "Tab") {
      if (!this.commit()) return true
    } else return false
    if (key === "Tab") this.editBeside(cell, shiftKey ? -1 : 1)
    else focusQuietly(cell)
    return true
  }

  private editBeside(cell: HTMLElement, step: -1 | 1) {
    const {cells} = this
    const next = cells[cells.indexOf(cell) + step]
    if (next) this.edit(next)
    else this.source.focus()
  }
}
