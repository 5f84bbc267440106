/*
 * Offers a Vue component that renders one fixed paragraph as a plugin's runtime.
 */
import {defineComponent, h} from "vue"

export const runtime = defineComponent(() => () => h("p", "A sample of a plugin"))
