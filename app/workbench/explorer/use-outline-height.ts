import {computed, type Ref} from "vue"
import {useLayoutStore} from "../../stores"

/** Least heights of the outline and of the files above it, in pixels. */
const MIN_OUTLINE = 100
const MIN_FILES = 140

/** The height of the outline below the files, which the divider between them changes. */
export function useOutlineHeight(column: Readonly<Ref<HTMLElement | null>>) {
  const layout = useLayoutStore()
  let start = 0
  let most = MIN_OUTLINE

  return {
    /** Half of the column until the user chooses. A window without room for it takes nothing away for good. */
    outlineHeight: computed(() => {
      const {outlineHeight} = layout.mergedLayout
      return outlineHeight > 0 ? `clamp(${MIN_OUTLINE}px, ${outlineHeight}px, 100% - ${MIN_FILES}px)` : "50%"
    }),

    grabDivider() {
      const available = column.value?.clientHeight ?? 0
      most = Math.max(MIN_OUTLINE, available - MIN_FILES)
      start = Math.min(layout.mergedLayout.outlineHeight || available / 2, most)
    },
    moveDivider(distance: number) {
      layout.updateLayout({outlineHeight: Math.min(Math.max(start - distance, MIN_OUTLINE), most)})
    },
  }
}
