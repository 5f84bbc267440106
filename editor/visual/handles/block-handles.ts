/*
 * Shows a grip and a fold toggle in the margin beside one block and runs what the user picks
 * there. Pointer, scroll and editor updates don't move the handles directly: they ask for a
 * measurement, whose read phase finds the block and its place and whose write phase styles the
 * controls. The block found last is shared state, from which the menu, the toggle and the drag
 * take their target, so it is held still while any of them is in use. Two key bindings fold and
 * unfold at the caret without needing the handles.
 */
import type {Extension} from "@codemirror/state"
import {
  type Command,
  type EditorView,
  keymap,
  type PluginValue,
  ViewPlugin,
  type ViewUpdate,
} from "@codemirror/view"
import chevron from "lucide-static/icons/chevron-down.svg?raw"
import grip from "lucide-static/icons/grip-vertical.svg?raw"
import type {EditorContext} from "../../context"
import {isComposing, isDragging, visualModeFacet} from "../../syntax"
import {editorTexts} from "../../texts"
import {type BlockAction, runBlockAction} from "./actions"
import {BlockDrag} from "./drag"
import {foldOf, foldStandingFor, toggleFold} from "./fold"
import {BlockMenu} from "./menu"
import {type HandlesPlace, placeHandles} from "./place"
import {isFrontMatter} from "./placing"
import {type BlockTarget, blockTargetAt, isHeadingTarget} from "./target"

function createButton(className: string, icon: string) {
  const button = document.createElement("button")
  button.type = "button"
  // Keeps the button out of the Tab order; the pointer still reaches it.
  button.tabIndex = -1
  button.className = className
  button.innerHTML = icon
  return button
}

interface Shown {
  target: BlockTarget
  isFolded: boolean
  place: HandlesPlace
}

/**
 * Barred in the menu of a read-only editor, which leaves copying and folding.
 */
const changing: readonly BlockAction[] = ["delete", "cut", "before", "after"]

/** The handles in the margin, beside the block under the pointer or else the one with the caret. */
class BlockHandles implements PluginValue {
  private readonly controls = document.createElement("div")
  private readonly handle = createButton("qz-block-handle", grip)
  private readonly toggle = createButton("qz-block-fold-handle", chevron)
  private readonly menu = new BlockMenu(this.handle, action => this.run(action))
  private readonly drag: BlockDrag
  /**
   * Ends the listeners on the window and on the view's elements, which outlive this plugin. Those
   * on the controls need no signal, as they go with their elements.
   */
  private readonly stop = new AbortController()
  /** Where the pointer is, until the user goes on with keys. */
  private pointerY?: number
  /**
   * Replaced as a whole with each new finding and undefined while the handles are hidden. Its
   * identity tells whether anything was found anew.
   */
  private shown?: Shown
  /** Whether the mouse is pressed on the handles. The browser takes them for pressed after a drag, too, until it moves. */
  private isPressed = false

  constructor(
    private readonly view: EditorView,
    private readonly editor: EditorContext,
  ) {
    const {controls, handle, toggle, menu, stop} = this
    controls.className = "qz-block-handles"
    controls.dataset.qzEditorUi = "true"
    controls.hidden = true
    handle.setAttribute("aria-haspopup", "menu")
    handle.setAttribute("aria-expanded", "false")
    controls.append(handle, toggle, menu.dom)
    view.scrollDOM.append(controls)
    // The target is passed as a function because the block changes as the pointer moves; the drag
    // asks for it when it starts.
    this.drag = new BlockDrag(view, editor, handle, () => this.shown?.target)

    const options = {signal: stop.signal}
    handle.addEventListener("click", () => this.openMenu())
    // Keeps focus and selection in the text when the toggle is pressed.
    toggle.addEventListener("mousedown", event => event.preventDefault())
    toggle.addEventListener("click", () => this.shown && toggleFold(editor, this.shown.target))
    view.dom.addEventListener("pointermove", event => this.onPointerMove(event), options)
    controls.addEventListener("pointerdown", () => {
      this.isPressed = true
    })
    for (const type of ["pointerup", "pointercancel"] as const)
      window.addEventListener(type, () => this.release(), options)
    view.dom.addEventListener("pointerleave", () => this.follow(undefined), options)
    view.dom.addEventListener("qz-block-actions-hide", () => this.hide(), options)
    view.scrollDOM.addEventListener("scroll", () => this.onScroll(), {...options, passive: true})
  }

  private onPointerMove({target, buttons, clientY}: PointerEvent) {
    // A pressed button means selecting or dragging, in which the handles shouldn't jump. Over the
    // controls themselves the height is ignored too, or they could move to another block just as
    // the user reaches for them.
    if (buttons || this.controls.contains(target as Node)) return
    this.follow((target as Element).closest(".qz-virtual-tail") ? undefined : clientY)
  }

  private follow(pointerY: number | undefined) {
    if (pointerY === this.pointerY) return
    this.pointerY = pointerY
    this.place()
  }

  private release() {
    // The window reports releases from everywhere; only one that began on the handles has held
    // back a placement.
    if (!this.isPressed) return
    this.isPressed = false
    this.place()
  }

  private onScroll() {
    this.menu.close()
    this.place()
  }

  update({docChanged, selectionSet, focusChanged, geometryChanged, transactions}: ViewUpdate) {
    // Typing or moving the caret gives the handles back to the block with the caret, until the
    // pointer moves again.
    if (docChanged || selectionSet) this.pointerY = undefined
    if (docChanged) this.menu.close()
    const isRedrawn = docChanged || geometryChanged || transactions.some(({reconfigured}) => reconfigured)
    if (isRedrawn || selectionSet || focusChanged) this.place()
  }

  /** The position of the block to serve. */
  private get position(): number | undefined {
    const {view, pointerY} = this
    if (pointerY === undefined) return view.hasFocus ? view.state.selection.main.head : undefined
    const height = pointerY - view.documentTop
    // The top of the document is given in window coordinates and goes negative on scrolling: with
    // it at -200 and the pointer at 150, the height in the document is 350. Heights outside the
    // content yield no block.
    return height < 0 || height > view.contentHeight ? undefined : view.elementAtHeight(height).from
  }

  private find(): Shown | undefined {
    const {view, editor, position} = this
    const {state} = view
    if (position === undefined || !state.facet(visualModeFacet)) return
    const target = blockTargetAt(state, position)
    const isFolded = foldStandingFor(view, target) !== undefined
    // A folded block other than a heading gets no handles.
    if (isFolded && !isHeadingTarget(target)) return
    // A folded heading can be toggled in any case; an open one only if there is something below it
    // to fold.
    const canFold = isHeadingTarget(target) && (isFolded || foldOf(editor, target) !== undefined)
    const place = placeHandles(view, target, isFolded ? "folded" : canFold ? "open" : "none")
    return place && {target, isFolded, place}
  }

  private place() {
    // Layout is read and written in separate phases, and requests with the same key replace one
    // another, so many events in one frame cost one placement.
    this.view.requestMeasure({
      key: this,
      read: ({state}) => {
        // Pressing the handles takes the focus from the text, which may look otherwise then.
        const isHeld = this.menu.isOpen || this.drag.isDragging || this.isPressed
        // While held, the very object already shown is returned, which the write phase recognises
        // and leaves alone. A search makes a new object each time, so its result is always
        // applied.
        return isHeld || isComposing(state) || isDragging(state) ? this.shown : this.find()
      },
      write: shown => {
        if (shown !== this.shown || !shown) this.show(shown)
      },
    })
  }

  private show(shown: Shown | undefined) {
    const {controls, handle, toggle, view, editor} = this
    this.shown = shown
    controls.hidden = !shown
    if (!shown) return
    const {place, isFolded} = shown
    const {left, top} = view.scrollDOM.getBoundingClientRect()
    // The place is in window coordinates, but the controls scroll with the content. With the place
    // at 300, the scroller's top at 80 and 500 scrolled, the top becomes 720px; the left side
    // works alike.
    controls.style.left = `${place.left - left + view.scrollDOM.scrollLeft}px`
    controls.style.top = `${place.top - top + view.scrollDOM.scrollTop}px`
    const texts = editorTexts(editor.preferences.locale).blockActions
    handle.hidden = !place.showsHandle
    handle.draggable = !editor.isReadOnly() && !isFrontMatter(shown.target)
    handle.title = texts.handle
    handle.setAttribute("aria-label", texts.label)
    toggle.hidden = !place.showsToggle
    toggle.title = isFolded ? texts.expand : texts.fold
    toggle.setAttribute("aria-label", toggle.title)
    toggle.setAttribute("aria-expanded", String(!isFolded))
  }

  private hide() {
    this.menu.close()
    this.show(undefined)
  }

  private openMenu() {
    const {shown, menu, editor} = this
    if (!shown) return
    // A second click on the handle closes the menu again.
    if (menu.isOpen) return menu.close()
    const {target, isFolded} = shown
    const disabled = new Set<BlockAction>(editor.isReadOnly() ? changing : [])
    if (isFrontMatter(target)) disabled.add("before")
    // For a folded block the entry stays enabled, since it then unfolds.
    if (!isFolded && !foldOf(editor, target)) disabled.add("fold")
    menu.open({locale: editor.preferences.locale, isFolded, disabled})
  }

  private async run(action: BlockAction) {
    // The promise goes back through the menu's callback, so a failed clipboard write isn't
    // swallowed here.
    if (this.shown) await runBlockAction(this.editor, this.shown.target, action)
  }

  destroy() {
    this.stop.abort()
    this.drag.destroy()
    this.controls.remove()
  }
}

/** Folds the block with the caret, or opens it. */
const foldAtCaret =
  (editor: EditorContext, folds: boolean): Command =>
  view => {
    const {state} = view
    if (!state.facet(visualModeFacet) || isComposing(state)) return false
    const target = blockTargetAt(state, state.selection.main.head)
    const isFolded = foldStandingFor(view, target) !== undefined
    // Toggling happens only when the state differs from the one asked for, so repeating a key
    // doesn't reverse it. The key counts as handled even then; only outside visual mode or during
    // composition is it left to other bindings.
    if (isFolded !== folds) toggleFold(editor, target)
    return true
  }

/** Handles beside blocks, by which they are folded, moved, copied and deleted. The keys for folds are those of code. */
export const blockHandles = (editor: EditorContext): Extension => [
  ViewPlugin.define(view => new BlockHandles(view, editor)),
  keymap.of([
    {key: "Ctrl-Shift-[", mac: "Cmd-Alt-[", run: foldAtCaret(editor, true)},
    {key: "Ctrl-Shift-]", mac: "Cmd-Alt-]", run: foldAtCaret(editor, false)},
  ]),
]
