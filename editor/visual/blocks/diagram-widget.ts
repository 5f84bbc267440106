/*
 * Stands for one drawn diagram or formula: it keeps what the drawing depends on, and a
 * `DiagramBlock` made from it does the drawing.
 */
import type {EditorView} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {isMathLanguage} from "../../markdown"
import {BlockWidget} from "../live-blocks/block-widget"
import {DiagramBlock} from "./diagram-block"
import type {RenderedWidget} from "./rendered-block"

/**
 * A field that changes the drawing has to be listed here, or `eq` calls two differing widgets
 * equal.
 */
const comparedFields = [
  "code",
  "language",
  "equationsAbove",
  "sourceLength",
  "isPreview",
  "isSelected",
  "isReadOnly",
  "server",
  "locale",
] as const

/** A drawn diagram or formula. */
export class DiagramWidget extends BlockWidget implements RenderedWidget {
  /**
   * These three are read once, when the widget is made, so `eq` can tell a widget from before a
   * change of settings.
   */
  readonly isReadOnly = this.editor.isReadOnly()
  readonly server = this.editor.getPlantumlServer()
  readonly locale = this.editor.preferences.locale

  constructor(
    editor: EditorContext,
    /** Of the fence; "katex" for a "$$" block. */
    readonly language: string,
    readonly code: string,
    readonly equationsAbove: number,
    readonly sourceLength: number,
    readonly isPreview: boolean,
    readonly isSelected: boolean,
  ) {
    super(editor)
  }

  get measurementKey() {
    return `diagram:${this.language}:${this.code}`
  }

  protected get guessedHeight() {
    if (!isMathLanguage(this.language)) return 280
    // A formula with one "\\" counts as two rows: 32 + 26 * 2 = 84.
    const rows = this.code.split("\\\\").length
    return 32 + 26 * rows
  }

  override eq(other: DiagramWidget) {
    return comparedFields.every(field => other[field] === this[field])
  }

  protected bringToLife(view: EditorView) {
    return new DiagramBlock(view, this)
  }
}
