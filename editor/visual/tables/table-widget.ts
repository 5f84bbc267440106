import type {EditorView} from "@codemirror/view"
import type {EditorContext} from "../../context"
import {BlockWidget} from "../live-blocks/block-widget"
import {tableDomRangeRegistry, widgetRangeRegistry} from "../widget-registries"
import {isChangingTable, TableView, tableMeasurementKey} from "./table-view"

const lineHeight = 34
const frame = 36

/** Stands for a table. */
export class TableWidget extends BlockWidget {
  readonly isReadOnly = this.editor.isReadOnly()
  /** The renderer is another one after the syntax options have changed. */
  readonly parser = this.editor.parser
  readonly locale = this.editor.preferences.locale

  constructor(
    editor: EditorContext,
    readonly source: string,
    /** The space above and below the table. */
    readonly space: string,
  ) {
    super(editor)
  }

  get measurementKey() {
    return tableMeasurementKey(this.source)
  }

  protected get guessedHeight() {
    const lines = this.source.split("\n").length
    return Math.max(100, Math.min(800, lines * lineHeight + frame))
  }

  /** Whether it looks the same, but for its text. */
  looksLike({isReadOnly, parser, locale}: TableWidget) {
    return isReadOnly === this.isReadOnly && parser === this.parser && locale === this.locale
  }

  override eq(other: TableWidget) {
    return other.source === this.source && other.space === this.space && this.looksLike(other)
  }

  /** What is typed in a table changes its text, and the table is there to show it before the index says so. */
  override shows(source: string) {
    return source !== "" && isChangingTable(this.editor)
  }

  /** Where a place within it shows, for who goes there. */
  override coordsAt(dom: HTMLElement, position: number) {
    if (position <= 0 || position >= this.source.length) return null
    const table = dom.querySelector("[data-qz-table]") ?? dom
    const from = (widgetRangeRegistry.get(table)?.().from ?? 0) + position
    const [place] = tableDomRangeRegistry.get(table)?.(from, from + 1) ?? []
    return place?.getBoundingClientRect() ?? null
  }

  protected bringToLife(view: EditorView) {
    return new TableView(view, this)
  }
}
