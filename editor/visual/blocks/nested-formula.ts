import {type EditorView, WidgetType} from "@codemirror/view"
import type {EditorWith} from "../../context"
import {codeContextAt} from "../../syntax"
import {renderMath} from "../diagrams/math"
import {fitMathPreview} from "../diagrams/math-fitting"
import {claim, selectFromWidget, widgetIgnoresEvent} from "../widgets/pointer"
import type {BlockKind} from "./pass"
import {holdsSelection} from "./selection-tests"

/** By the elements whose formulas are kept as small as their lines need. */
const fittings = new WeakMap<HTMLElement, () => void>()

class NestedFormulaWidget extends WidgetType {
  constructor(
    private readonly editor: EditorWith<"isReadOnly">,
    private readonly formula: string,
  ) {
    super()
  }

  override eq({formula}: NestedFormulaWidget) {
    return formula === this.formula
  }

  toDOM(view: EditorView) {
    const dom = document.createElement("span")
    dom.className = "qz-nested-formula qz-rendered-body"
    renderMath(dom, this.formula)
    const stop = fitMathPreview(dom)
    // Kept by element and not in the widget, since CodeMirror can keep an element for an equal
    // widget made later, and that one is then asked to destroy it.
    if (stop) fittings.set(dom, stop)
    dom.addEventListener("mousedown", event => {
      if (event.button !== 0 || this.editor.isReadOnly()) return
      claim(event)
      // Asked on the press, as the formula may have moved since it was drawn.
      const from = view.posAtDOM(dom)
      selectFromWidget(view, codeContextAt(view.state, from)?.to ?? from)
    })
    return dom
  }

  override destroy(dom: HTMLElement) {
    fittings.get(dom)?.()
  }

  override ignoreEvent(event: Event) {
    return widgetIgnoresEvent(event)
  }
}

/** Formulas in quotes and list items stand there drawn, and below their source while the caret is in that. */
export const nestedFormulaBlock: BlockKind = (pass, block) => {
  const {type, from, to, content = ""} = block
  if (type !== "nested_math") return false
  if (!content) return true
  const widget = new NestedFormulaWidget(pass.editor, content)
  // Asked before showsSource, so that the selection is recorded as mattering here whatever the
  // second answer is.
  if (pass.asks(holdsSelection, from, to) || pass.showsSource(block))
    pass.list.widget(to, widget, 1, {block: true})
  else pass.list.replaceLines({from, to, widget})
  return true
}
