import {onBeforeUpdate, onUpdated, type Ref} from "vue"

/** When the button of a group goes or is locked that has the keyboard, the one that takes its place gets it. */
export function useKeptKeyboard(group: Readonly<Ref<HTMLElement | null>>) {
  const buttons = () => [...(group.value?.querySelectorAll<HTMLElement>("button:not(:disabled)") ?? [])]
  let isHere = false
  let place = 0
  onBeforeUpdate(() => {
    const {activeElement} = document
    isHere = group.value?.contains(activeElement) ?? false
    place = Math.max(0, buttons().indexOf(activeElement as HTMLElement))
  })
  onUpdated(() => {
    if (!isHere || group.value?.querySelector(":focus:not(:disabled)")) return
    const left = buttons()
    left[Math.min(place, left.length - 1)]?.focus()
  })
}
