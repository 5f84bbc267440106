/*
 * A text field whose suggestions are drawn by a `vk-select` below it. Typing stores the value,
 * filters the options and opens the list if any are left. The focus stays in the field, which
 * hands the keys that lead the list on to it; the list's "confirm" then writes the choice into the
 * field and closes the list. `showDropdown` decides whether the list exists at all, and a click
 * elsewhere in the window clears it.
 */
import {css, html, nothing} from "lit"
import {define, PageElement} from "./page-element"
import type {OptionIcon, VKSelect} from "./select"
import "./select"

/**
 * Taken from the field only while the list is open; otherwise Tab moves the focus and the arrows
 * act as in any text field.
 */
const listKeys = new Set(["ArrowUp", "ArrowDown", "Enter", "Tab"])

/** A text field that offers what begins with the typed text. Sends "value-change" with `newValue`. */
export class VKSuggestInput extends PageElement {
  /**
   * `label` is read from the host's `aria-label` and put on the inner input, which is what gets
   * the focus.
   */
  static override properties = {
    options: {attribute: false},
    suggestOptions: {attribute: false},
    placeholder: {},
    inputValue: {attribute: false},
    showDropdown: {attribute: false},
    optionIcon: {attribute: false},
    label: {attribute: "aria-label"},
  }

  static override styles = css`
    :host {
      position: relative;
      display: inline-block;
    }
    input {
      box-sizing: border-box;
      width: 100%;
      padding: 8px 12px;
      border: 1px solid var(--vk-suggest-input-border, #d1d5db);
      border-radius: 6px;
      outline: none;
      background: var(--vk-suggest-input-bg, #ffffff);
      color: var(--vk-suggest-input-font-color, #111827);
      font: inherit;
      font-size: 14px;
    }
    :host([compact]) input {
      min-height: 28px;
      padding: 4px 8px;
      border-radius: 5px;
      font-size: 12px;
    }
    input:focus {
      border-color: var(--vk-suggest-input-border-focus, #3b82f6);
      box-shadow: var(--vk-suggest-input-shadow-focus, 0 0 0 3px rgba(59, 130, 246, 0.25));
    }
    vk-select {
      position: absolute;
      z-index: 900;
      top: calc(100% + 4px);
      left: 0;
      box-sizing: border-box;
      width: 100%;
      max-height: 208px;
      padding: 4px;
      overflow-y: auto;
      border: 1px solid var(--vk-suggest-input-border, #d1d5db);
      border-radius: 6px;
      background: var(--vk-suggest-input-bg, #ffffff);
      color: var(--vk-suggest-input-font-color, #111827);
      box-shadow: 0 6px 20px rgba(0, 0, 0, 0.16);
    }
  `

  /** All suggestions. */
  declare options: readonly string[]
  /** Those that are offered now. */
  declare suggestOptions: readonly string[]
  declare placeholder: string
  declare inputValue: string
  declare showDropdown: boolean
  declare optionIcon?: OptionIcon
  declare label?: string

  constructor() {
    super()
    this.options = ["python", "c++", "pycharm"]
    this.suggestOptions = []
    this.placeholder = ""
    this.inputValue = ""
    this.showDropdown = false
  }

  /**
   * Null while the list is closed, and also right after `showDropdown` is set, until the next
   * render.
   */
  get selectEl(): VKSelect | null {
    return this.renderRoot.querySelector("vk-select")
  }

  /**
   * Both typing and choosing pass through here. The value is stored before the event goes out, so
   * a listener that reads `inputValue` finds the new one. Assigning `inputValue` directly sends
   * nothing.
   */
  setInputValue(newValue: string) {
    this.inputValue = newValue
    this.send("value-change", {newValue})
  }

  /**
   * Ignores case and outer spaces: " A" offers "alpha" and "apricot". A blank field offers nothing
   * rather than everything.
   */
  filterOptions(): string[] {
    const typed = this.inputValue.trim().toLowerCase()
    return typed ? this.options.filter(option => option.toLowerCase().startsWith(typed)) : []
  }

  override connectedCallback() {
    super.connectedCallback()
    // Listens in the capture phase, so a handler further in that stops the click can't keep the
    // list open. The window is that of the element's own document, which may be a second one.
    this.ownerDocument.defaultView?.addEventListener("click", this.hideOnClick, true)
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    this.ownerDocument.defaultView?.removeEventListener("click", this.hideOnClick, true)
  }

  /**
   * An arrow function in a field keeps `this` and stays one and the same function, which removing
   * the listener relies on. The composed path includes this element for clicks within its shadow
   * root, so choosing an option doesn't count as a click elsewhere.
   */
  private readonly hideOnClick = (event: Event) => {
    if (!event.composedPath().includes(this)) this.showDropdown = false
  }

  /** Who comes with a click means to write another word, as with the Tab key. */
  private onPress(event: PointerEvent) {
    const input = event.target as HTMLInputElement
    // The press comes before the focus moves, so this tells whether the user was already in the
    // field; then the click just places the caret.
    if (input.matches(":focus")) return
    // Runs at the click, once the browser has placed the caret. If the user dragged over some
    // text, start and end differ and that selection is kept.
    const select = () => input.selectionStart === input.selectionEnd && input.select()
    input.addEventListener("click", select, {once: true})
  }

  private onInput(event: InputEvent) {
    this.setInputValue((event.target as HTMLInputElement).value)
    // Must follow `setInputValue`, as the filter reads `inputValue`.
    this.suggestOptions = this.filterOptions()
    this.showDropdown = this.suggestOptions.length > 0
  }

  private onKeyDown(event: KeyboardEvent) {
    const list = this.selectEl
    // While text is being composed with an input method, Enter and the arrows belong to that
    // method.
    if (!list || event.isComposing || !listKeys.has(event.key)) return
    // The list doesn't cancel the event itself; without this, Tab would also leave the field.
    event.preventDefault()
    list.handleKeyDown(event)
    // The active row changes only with the list's next render, so scrolling to it has to wait.
    list.updateComplete.then(() =>
      list.renderRoot.querySelector(".item.active")?.scrollIntoView({block: "nearest"}),
    )
  }

  private onConfirm({detail}: CustomEvent<{item: string}>) {
    this.setInputValue(detail.item)
    this.showDropdown = false
  }

  protected override render() {
    // This is only a template until it is rendered. Closing removes the list, so it opens anew
    // with its first option active.
    const list = html`<vk-select
      .options=${this.suggestOptions}
      .optionIcon=${this.optionIcon}
      @confirm=${this.onConfirm}
    ></vk-select>`
    // The value is bound as a property, because the attribute no longer changes what is shown once
    // the user has typed.
    return html`<input
        .value=${this.inputValue}
        placeholder=${this.placeholder}
        role="combobox"
        aria-autocomplete="list"
        aria-expanded=${this.showDropdown}
        aria-label=${this.label ?? nothing}
        autocomplete="off"
        spellcheck="false"
        @pointerdown=${this.onPress}
        @input=${this.onInput}
        @keydown=${this.onKeyDown}
      />${this.showDropdown ? list : nothing}`
  }
}

define("vk-suggest-input", VKSuggestInput)

declare global {
  interface HTMLElementTagNameMap {
    "vk-suggest-input": VKSuggestInput
  }
}
