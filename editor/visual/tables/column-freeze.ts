/** From so many cells on, finding the widths of the columns anew takes longer than a key may. */
const manyCells = 400

/**
 * Holds the columns of a large table as wide as they are while somebody writes in it: what is typed wraps instead of
 * moving all cells. Answers the function that lets them go; nothing for a table that is small enough.
 */
export function freezeColumns(table: HTMLTableElement, cellCount: number): (() => void) | undefined {
  if (cellCount < manyCells) return
  const widths = Array.from(table.rows[0]?.cells ?? [], cell => cell.getBoundingClientRect().width)
  const columns = document.createElement("colgroup")
  for (const width of widths)
    columns.append(Object.assign(document.createElement("col"), {width: String(width)}))
  table.style.width = `${table.getBoundingClientRect().width}px`
  table.style.tableLayout = "fixed"
  table.prepend(columns)
  return () => {
    columns.remove()
    table.style.removeProperty("width")
    table.style.removeProperty("table-layout")
  }
}
