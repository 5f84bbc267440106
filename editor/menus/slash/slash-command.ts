/*
 * Opens, filters and closes the slash menu to match the query at the caret. View updates mostly
 * just decide whether to look again; refresh then reads the current query in a microtask and
 * brings the menu into line. Two fields carry the state: query while the menu is open, and
 * dismissed for a query that must not open it again. Keys are caught before the editor's own
 * handlers and go to the menu only while there is a query. A choice is checked once more in
 * perform before it acts on the text.
 */
import {closeCompletion} from "@codemirror/autocomplete"
import {syntaxTree, syntaxTreeAvailable} from "@codemirror/language"
import {type EditorView, type PluginValue, ViewPlugin, type ViewUpdate} from "@codemirror/view"
import {parseAtCaret} from "../../commands"
import type {EditorContext, EditorWith} from "../../context"
import {isCommandEnabled} from "../../markdown"
import {isComposing} from "../../syntax"
import {floatingHostOf} from "../floating"
import {createSlashMenu} from "./create-menu"
import type {SlashEntry} from "./entries"
import {isSameQuery, mayBeQuery, type SlashQuery, slashQueryAt} from "./query"
import type {SlashSuggestMenu} from "./slash-suggest-menu"

const menuKeys = /^(?:Arrow(?:Left|Right|Up|Down)|Enter|Home|End|PageUp|PageDown|Escape|Tab)$/

/** The key code that browsers report for keys that the input method takes. */
const composedKey = 229

/** What the menu is built from: when one of them changes, another menu is due. */
const ingredientsOf = ({
  syntaxOptions,
  documentPlugins,
  preferences,
  theme,
}: EditorWith<"documentPlugins" | "preferences" | "syntaxOptions" | "theme">) => [
  syntaxOptions,
  documentPlugins,
  preferences.locale,
  theme,
]

class SlashCommands implements PluginValue {
  private menu?: SlashSuggestMenu
  private ingredients: unknown[] = []
  /** While the menu is open. */
  private query?: SlashQuery
  /** The one that the user closed the menu at: it stays closed until the text changes. */
  private dismissed?: SlashQuery
  private isQueued = false
  private destroyed = false
  private readonly listening = new AbortController()

  constructor(
    private readonly editor: EditorContext,
    private readonly view: EditorView,
  ) {
    // Capturing lets onKeyDown run before handlers further in, and the one signal removes all
    // these listeners in destroy.
    const options = {capture: true, signal: this.listening.signal}
    view.dom.addEventListener("keydown", event => this.onKeyDown(event), options)
    view.dom.addEventListener("compositionstart", () => this.close(), options)
    view.contentDOM.addEventListener("blur", () => this.close(), options)
    view.scrollDOM.addEventListener("scroll", () => this.menu?.follow(), options)
    // Queued, as the view is still being set up or updated when its plugins are made.
    this.refreshSoon()
  }

  update(update: ViewUpdate) {
    const {docChanged, selectionSet, focusChanged, transactions} = update
    const {editor} = this
    // Comes before the look at docChanged, so that new text in the same update can lift the
    // dismissal that close sets.
    if (this.query && (editor.mode !== "visual" || editor.sourceRange || editor.isReadOnly())) this.close()
    if (docChanged) {
      // What undo brings back isn't being typed.
      const isUndone = transactions.some(transaction => transaction.isUserEvent("undo"))
      // Undoing an insertion brings "/table" back, for example; kept as dismissed, it leaves the
      // menu shut until the next edit.
      this.dismissed = isUndone ? slashQueryAt(editor, update.view) : undefined
    } else if (selectionSet && !update.startState.selection.eq(update.state.selection)) this.close()
    // What an input method has written counts once it is done.
    const isWritten = isComposing(update.startState) && !isComposing(update.state)
    // The start of the composition closed the menu and so dismissed its query. This lifts that
    // even when the last update changes no text.
    if (isWritten) this.dismissed = undefined
    const isReconfigured = transactions.some(({reconfigured}) => reconfigured)
    // In a long text the syntax tree may reach the caret later.
    const isParsed = syntaxTree(update.startState) !== syntaxTree(update.state) && mayBeQuery(update.state)
    if (docChanged || selectionSet || focusChanged || isWritten || isReconfigured || isParsed)
      this.refreshSoon()
  }

  /**
   * Refresh may dispatch through closeCompletion, which CodeMirror refuses during an update, so it
   * has to wait. Updates that come before the microtask runs share one refresh.
   */
  private refreshSoon() {
    if (this.isQueued) return
    this.isQueued = true
    queueMicrotask(() => {
      // Cleared first, so that a change made by refresh itself can queue another.
      this.isQueued = false
      if (!this.destroyed) this.refresh()
    })
  }

  private refresh() {
    const {editor, view} = this
    const query = view.hasFocus ? slashQueryAt(editor, view) : undefined
    if (!query) {
      // No dismissal here, unlike in close: the query ended by itself, and the same one may open
      // the menu again.
      this.query = undefined
      this.menu?.hide()
      return
    }
    if (isSameQuery(query, this.dismissed)) return
    const menu = this.currentMenu()
    // The second test covers a menu that currentMenu has just rebuilt for an open query: it starts
    // hidden.
    const isOpening = !this.query || !menu.isVisible
    // Taken before query is replaced, to tell new text from a mere new look at the same text.
    const typed = this.query?.text
    this.query = query
    if (isOpening) {
      closeCompletion(view)
      menu.init()
      // Filtered before it shows, so that the first placement measures what fits the query.
      menu.filter(query.text)
      menu.show().then(
        () => {
          // The query may have gone while show waited for the first placement.
          if (!this.query) menu.hide()
        },
        () => menu.hide(),
      )
    } else if (typed !== query.text) menu.filter(query.text)
  }

  private currentMenu(): SlashSuggestMenu {
    const {editor, view} = this
    const ingredients = ingredientsOf(editor)
    // Compared by identity, so an equal but new options object also leads to a new menu.
    if (this.menu && ingredients.every((each, index) => each === this.ingredients[index])) return this.menu
    this.menu?.destory()
    this.ingredients = ingredients
    const menu = createSlashMenu({
      host: floatingHostOf(editor),
      onSelect: entry => this.perform(entry),
      onClose: () => this.close(),
      isEnabled: key => isCommandEnabled(editor.syntaxOptions, key),
      documentPlugins: editor.documentPlugins,
      locale: editor.preferences.locale,
    })
    menu.root.dataset.qzEditorUi = "slash-menu"
    menu.onActiveChange = item => this.tellReader(item)
    menu.attach({
      contextElement: view.dom,
      // Worked out anew at each call, so the anchor moves with the text. A line from 100 to 120
      // gives a box of height 20 and no width. For a place that has no coordinates, the box is
      // empty and lies at 0, 0.
      getBoundingClientRect: () => {
        const place = this.query && view.coordsAtPos(this.query.from)
        return place ? new DOMRect(place.left, place.top, 0, place.bottom - place.top) : new DOMRect()
      },
    })
    this.menu = menu
    return menu
  }

  /** The focus stays in the text: a screen reader hears of the menu's item through it. */
  private tellReader(item: HTMLElement | undefined) {
    const {contentDOM} = this.view
    if (!item) return contentDOM.removeAttribute("aria-activedescendant")
    // An item keeps its first id, so going back to it needs no new one.
    item.id ||= `qz-slash-${crypto.randomUUID()}`
    contentDOM.setAttribute("aria-activedescendant", item.id)
  }

  private close() {
    // Without an open query nothing happens, and an earlier dismissal stays as it is.
    if (!this.query) return
    this.dismissed = this.query
    this.query = undefined
    this.menu?.hide()
  }

  /** What Enter does must not depend on how fast the syntax tree grows. */
  private openEarly() {
    const {view} = this
    const {state} = view
    if (this.query || !mayBeQuery(state) || syntaxTreeAvailable(state, state.selection.main.head)) return
    parseAtCaret(view)
    // Called directly and not queued, because onKeyDown tests query right after this.
    this.refresh()
  }

  private onKeyDown(event: KeyboardEvent) {
    const {editor, view} = this
    if (!menuKeys.test(event.key) || event.ctrlKey || event.metaKey || event.altKey) return
    // An Enter that confirms an input method's word must not choose an entry.
    if (editor.composing || view.composing || event.isComposing || event.keyCode === composedKey) return
    if (event.key === "Enter") this.openEarly()
    const {menu} = this
    if (!this.query || !menu) return
    // Who goes on writing has meant no command: "/home".
    if (event.key === "Tab" || (menu.isEmpty && event.key !== "Escape")) return this.close()
    // From here on the key belongs to the menu: the editor must neither move the caret nor break
    // the line.
    event.preventDefault()
    event.stopImmediatePropagation()
    // Escape takes away one layer at a time, first a sub-list that has the keyboard and then the
    // menu.
    if (event.key !== "Escape") menu.handleKeyDown(event)
    else if (!menu.closeSubmenu()) this.close()
  }

  private perform({key, act}: SlashEntry) {
    const {editor, view, query} = this
    // The text or the caret may have moved on, and act would then work on an outdated query.
    if (!query || !isSameQuery(query, slashQueryAt(editor, view))) return
    if (!isCommandEnabled(editor.syntaxOptions, key)) return
    // Clears this.query, which is why act gets the one taken at the top.
    this.close()
    act(view, query, editor)
  }

  destroy() {
    // For a refresh that is already queued, which the abort doesn't reach.
    this.destroyed = true
    this.listening.abort()
    this.menu?.destory()
  }
}

/** Opens a menu of everything that can be inserted when a paragraph begins with "/". */
export const slashCommandPlugin = (editor: EditorContext) =>
  ViewPlugin.define(view => new SlashCommands(editor, view))
