import {ref, watch} from "vue"
import {desktopExperienceApi} from "./host"

const KEY = "control-board.pet"
const isStoredOn = () => localStorage.getItem(KEY) === "on"

/** Whether the user wants a pet on the desktop; every window knows. */
export const hasPet = ref(isStoredOn())

watch(hasPet, on => localStorage.setItem(KEY, on ? "on" : "off"))

/**
 * Shows the pet while it is wanted. Answers the function that ends it.
 * @param greet tells a pet that has come what it should know
 */
export function keepPet(greet: () => Promise<void>) {
  const follow = () => (hasPet.value = isStoredOn())
  addEventListener("storage", follow)
  const stops = [
    () => removeEventListener("storage", follow),
    desktopExperienceApi.onCompanionDismissed(() => (hasPet.value = false)),
    watch(
      hasPet,
      async (on, before) => {
        if (!on && before === undefined) return
        try {
          await desktopExperienceApi.setCompanionVisible(on)
          if (on) await greet()
        } catch (error) {
          console.warn("The pet can't be shown", error)
          hasPet.value = false
        }
      },
      {immediate: true},
    ),
  ]
  return () => {
    for (const stop of stops) stop()
    if (hasPet.value) desktopExperienceApi.setCompanionVisible(false).catch(() => {})
  }
}
