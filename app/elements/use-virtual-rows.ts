import {computed, onBeforeUnmount, onMounted, type Ref, ref, shallowRef} from "vue"

/** Rows drawn beyond each edge, so that fast scrolling shows no gap. */
const MARGIN = 12

/**
 * Draws only the rows of a long list that can be seen. All rows have one height.
 * @returns the rows to draw with their index, the space before them and the height of all
 */
export function useVirtualRows<Row>(scroller: Ref<HTMLElement | null>, rows: Ref<Row[]>, rowHeight: number) {
  const scrollTop = ref(0)
  const height = ref(0)
  const observer = shallowRef<ResizeObserver>()
  const read = () => {
    scrollTop.value = scroller.value?.scrollTop ?? 0
  }

  onMounted(() => {
    const element = scroller.value!
    element.addEventListener("scroll", read, {passive: true})
    observer.value = new ResizeObserver(() => {
      height.value = element.clientHeight
    })
    observer.value.observe(element)
  })
  onBeforeUnmount(() => observer.value?.disconnect())

  const first = computed(() => Math.max(0, Math.floor(scrollTop.value / rowHeight) - MARGIN))
  const last = computed(() => Math.ceil((scrollTop.value + height.value) / rowHeight) + MARGIN)

  return {
    drawn: computed(() =>
      rows.value.slice(first.value, last.value).map((row, at) => ({row, index: first.value + at})),
    ),
    offset: computed(() => first.value * rowHeight),
    totalHeight: computed(() => rows.value.length * rowHeight),
    /** Scrolls no further than needed to show a whole row. */
    reveal(index: number) {
      const element = scroller.value
      if (!element || index < 0) return
      const top = index * rowHeight
      if (top < element.scrollTop) element.scrollTop = top
      else if (top + rowHeight > element.scrollTop + element.clientHeight)
        element.scrollTop = top + rowHeight - element.clientHeight
    },
  }
}
