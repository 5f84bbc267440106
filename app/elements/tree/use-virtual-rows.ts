import {useElementSize, useEventListener} from "@vueuse/core"
import {computed, type Ref, ref} from "vue"

/** Rows drawn beyond each edge, so that fast scrolling shows no gap. */
const MARGIN = 12

/**
 * Draws only the rows of a long list that can be seen. All rows have one height.
 * @param kept index of a row that stays drawn wherever the list is scrolled to, or -1
 * @returns the rows to draw with their index, the space before them and the height of all. Those `isApart` stand at
 * their own place, beyond the others.
 */
export function useVirtualRows<Row>(
  scroller: Ref<HTMLElement | null>,
  rows: Ref<Row[]>,
  rowHeight: number,
  kept: () => number,
) {
  const top = ref(0)
  const {height} = useElementSize(scroller)
  const read = () => {
    top.value = scroller.value?.scrollTop ?? 0
  }
  useEventListener(scroller, "scroll", read, {passive: true})

  const first = computed(() => Math.max(0, Math.floor(top.value / rowHeight) - MARGIN))
  const last = computed(() => Math.ceil((top.value + height.value) / rowHeight) + MARGIN)

  const drawn = computed(() => {
    const start = first.value
    const inView = rows.value
      .slice(start, last.value)
      .map((row, at) => ({row, index: start + at, isApart: false}))
    const index = kept()
    const row = rows.value[index]
    if (!row || (index >= start && index < last.value)) return inView
    // In the order of the list, so that no element moves when it comes into view.
    const apart = {row, index, isApart: true}
    return index < start ? [apart, ...inView] : [...inView, apart]
  })

  return {
    drawn,
    /** How much of the list can be seen; 0 while it is hidden. */
    height,
    offset: computed(() => first.value * rowHeight),
    totalHeight: computed(() => rows.value.length * rowHeight),
    /** Scrolls no further than needed to show a whole row. */
    reveal(index: number) {
      const element = scroller.value
      if (!element || index < 0) return
      const from = index * rowHeight
      if (from < element.scrollTop) element.scrollTop = from
      else if (from + rowHeight > element.scrollTop + element.clientHeight)
        element.scrollTop = from + rowHeight - element.clientHeight
    },
  }
}
