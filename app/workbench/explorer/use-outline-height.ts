import {computed, onScopeDispose, type Ref} from "vue"
import {useLayoutStore} from "../../stores"

/** Least heights of the outline and of the files above it, in pixels. */
const MIN_OUTLINE = 100
const MIN_FILES = 140

/** The height of the outline below the files, and a way to drag its upper edge. */
export function useOutlineHeight(column: Readonly<Ref<HTMLElement | null>>) {
  const layout = useLayoutStore()
  let drag: AbortController | undefined

  function stop() {
    drag?.abort()
    document.body.classList.remove("resizing-outline")
  }
  onScopeDispose(stop)

  return {
    /** Half of the column until the user chooses. */
    outlineHeight: computed(() => {
      const {outlineHeight} = layout.mergedLayout
      return outlineHeight > 0 ? `${outlineHeight}px` : "50%"
    }),

    startResizing(event: PointerEvent) {
      event.preventDefault()
      stop()
      const available = column.value?.clientHeight ?? 0
      const start = layout.mergedLayout.outlineHeight || available / 2
      const most = Math.max(MIN_OUTLINE, available - MIN_FILES)
      drag = new AbortController()
      const {signal} = drag
      document.body.classList.add("resizing-outline")
      addEventListener(
        "pointermove",
        ({clientY}) => {
          const height = start + event.clientY - clientY
          layout.updateLayout({outlineHeight: Math.min(Math.max(height, MIN_OUTLINE), most)})
        },
        {signal},
      )
      for (const end of ["pointerup", "pointercancel"]) addEventListener(end, stop, {signal})
    },
  }
}
