/*
 * Puts a bar of tools at the top of a table and runs the table's commands from it. Some tools
 * depend on whether the table is HTML, so the bar is built from the current model and replaced as
 * a whole when the format attribute changes. The size popover is made once and serves every bar;
 * the table's signal closes it and ends the watching.
 */
import {reshapeTable, runTableAction, type TableAction} from "../../commands"
import {iconMarkup, MENU_ICONS} from "../../elements"
import {type EditorTexts, editorTexts} from "../../texts"
import {createToolBar, type TableView} from "../../visual"
import {convertIcon} from "./convert-icon"
import {sizePopover} from "./size-popover"

type Icon = keyof typeof MENU_ICONS
/**
 * Just the actions that have a text of the same name, so that `texts[action]` gives each tool its
 * title.
 */
type ToolAction = Extract<TableAction, keyof EditorTexts["table"]>

/** The tools in their order, each with its icon and how far that is turned. */
const tools: readonly [action: ToolAction, icon: Icon, degrees?: number][] = [
  ["leftAlign", "leftAlign"],
  ["centerAlign", "centerAlign"],
  ["rightAlign", "rightAlign"],
  ["addRowBefore", "rightAddCol", 270],
  ["addRowAfter", "rightAddCol", 90],
  ["addColumnBefore", "rightAddCol", 180],
  ["addColumnAfter", "rightAddCol"],
  ["deleteRow", "delCol", 90],
  ["deleteColumn", "delCol"],
]

/**
 * With 90, as for addRowAfter, the first svg tag gets the style "rotate: 90deg"; without degrees,
 * as for addColumnAfter, the icon stays as it is.
 */
const turned = (icon: string, degrees = 0) =>
  degrees ? icon.replace("<svg", `<svg style="rotate: ${degrees}deg"`) : icon

/** Builds the tools of a table. They are for the cell that is written in, or the marked ones. */
export function addTableTools(table: TableView) {
  const {dom, editor, signal} = table
  const texts = editorTexts(editor.preferences.locale).table
  const popover = sizePopover(table, (rows, columns) => reshapeTable(table, rows, columns))
  const tool = (action: TableAction, icon: string, title: string) => ({
    action,
    icon,
    title,
    run: () => void runTableAction(table, action),
  })
  const build = () => {
    const {html} = table.model
    const bar = createToolBar(texts.tools, [
      ...tools.map(([action, icon, degrees]) =>
        tool(action, turned(iconMarkup(MENU_ICONS[icon]), degrees), texts[action]),
      ),
      ...(html
        ? []
        : [
            {
              action: "reshape",
              icon: iconMarkup(MENU_ICONS.reshape),
              title: texts.reshape,
              // Looked up on the click, when `bar` is set: the popover needs the button itself to
              // find its place.
              run: () => popover.toggle(bar.querySelector("[data-action=reshape]")!),
            },
          ]),
      tool("deleteTable", iconMarkup(MENU_ICONS.delete), texts.deleteTable),
      {
        action: "copyTable",
        icon: iconMarkup(MENU_ICONS.copyTable),
        title: texts.copyTable,
        done: texts.copied,
        copy: async () => void (await runTableAction(table, "copyTable")),
      },
      tool("convertTableFormat", convertIcon, html ? texts.toMarkdown : texts.toHtml),
    ])
    bar.classList.add("qz-table-tools")
    return bar
  }
  let bar = build()
  dom.prepend(bar)
  // A conversion makes it a table of the other kind.
  const observer = new MutationObserver(() => {
    const next = build()
    bar.replaceWith(next)
    bar = next
  })
  // Watches this attribute on `dom` alone, so that putting in the new bar doesn't set the observer
  // off again.
  observer.observe(dom, {attributeFilter: ["data-table-format"]})
  signal.addEventListener("abort", () => {
    observer.disconnect()
    popover.close()
  })
}
