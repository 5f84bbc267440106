import {ref} from "vue"
import {dayOf} from "./tasks"

/** The present day. Whoever looks at the clock brings it up to date. */
export const today = ref(dayOf(new Date()))

export function lookAtClock(): Date {
  const now = new Date()
  today.value = dayOf(now)
  return now
}
