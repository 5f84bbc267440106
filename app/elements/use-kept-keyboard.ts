import {onBeforeUpdate, onUpdated, type Ref} from "vue"

/** When the button of a group goes or is locked that has the keyboard, the next one of the group gets it. */
export function useKeptKeyboard(group: Readonly<Ref<HTMLElement | null>>) {
  let isHere = false
  onBeforeUpdate(() => {
    isHere = group.value?.contains(document.activeElement) ?? false
  })
  onUpdated(() => {
    if (isHere && !group.value?.querySelector(":focus:not(:disabled)"))
      group.value?.querySelector<HTMLElement>("button:not(:disabled)")?.focus()
  })
}
