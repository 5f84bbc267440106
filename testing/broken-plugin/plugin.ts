import {defineComponent, h} from "vue"

let starts = 0

const fail = (what: string) => {
  throw new Error(what)
}

/** Starts at the second attempt. */
export const runtime = defineComponent(() => {
  if (!starts++) fail("It fails at the start")
  setTimeout(() => fail("It fails in a timer"))
  return () => h("button", {onClick: () => fail("It fails at a click")}, "Press me")
})
