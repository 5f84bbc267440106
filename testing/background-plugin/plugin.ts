/*
 * Draws a button that asks the backend for `where` and shows the answer as JSON; a failed request
 * leaves the former text.
 */
import {defineComponent, h, ref} from "vue"

const {pluginBackendApi} = FolivantPluginHost.desktop

const BackgroundView = defineComponent(() => {
  const answer = ref("")
  const ask = async () => {
    answer.value = JSON.stringify(await pluginBackendApi.request("background-plugin", "where"))
  }
  return () => [h("button", {type: "button", onClick: ask}, "Ask the backend"), h("output", answer.value)]
})

export {BackgroundView as runtime, BackgroundView as sidebar}
