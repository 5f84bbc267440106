import {defineComponent, h, onUnmounted} from "vue"

let starts = 0

const fail = (what: string) => {
  throw new Error(what)
}

/** Starts at the second attempt. */
export const runtime = defineComponent(() => {
  if (!starts++) fail("It fails at the start")
  setTimeout(() => fail("It fails in a timer"))
  onUnmounted(async () => {
    await Promise.resolve()
    fail("It fails when it is gone")
  })
  return () => h("button", {onClick: () => fail("It fails at a click")}, "Press me")
})
