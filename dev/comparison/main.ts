// Asks for comparisons as a plugin does.
import {createPinia} from "pinia"
import {createApp, h, reactive} from "vue"
import Button from "../../app/elements/Button.vue"
import ElementsRoot from "../../app/elements/ElementsRoot.vue"
import {i18n} from "../../app/i18n"
import {setDocumentRendererReady} from "../../app/services"
import {applyThemeVariables, BUILTIN_THEMES} from "../../app/themes"
import FileComparisonHost from "../../app/views/comparison/FileComparisonHost.vue"
import {type ComparisonRequest, openFileComparison} from "../../packages/plugin-core"
import {installPlugin} from "../install-plugins"

/** What the request that was opened last was told. */
const log = reactive<string[]>([])
const note = async (text: string) => void log.push(text)
const open = (request: ComparisonRequest) => {
  log.length = 0
  openFileComparison(request)
}

const lines = (change: (line: string, number: number) => string) =>
  Array.from({length: 60}, (_, index) => change(`Line ${index + 1}`, index + 1)).join("\r\n")
const versions = {
  before: lines(line => line),
  after: lines((line, number) => (number % 20 === 3 ? `${line}, changed` : line)),
  path: "/notes/a.txt",
}
const requests: Record<string, ComparisonRequest> = {
  "Read only": versions,
  "Take back": {
    ...versions,
    edit: {save: text => note(JSON.stringify(text))},
    closed: () => void note("closed"),
  },
  "A note": {before: "# Old\n\n- item", after: "# New\n\n- item", path: "/notes/a.md", edit: {save: note}},
  "A drawing": {before: "<old>", after: "<broken>", path: "/notes/a.sample"},
  Binary: {
    ...versions,
    binary: true,
    actions: [{label: "Keep it", run: () => Promise.reject(new Error("No room"))}],
  },
  Answer: {...versions, resolution: {label: "Send", value: "Both", save: note}},
}

/** A plugin that draws one version of its files. */
const script = `
  const {h} = FolivantPluginHost.vue
  const comparison = {
    props: ["content", "filePath", "locale"],
    render() {
      if (this.content === "<broken>") throw new Error("The drawing is broken")
      return h("pre", this.content)
    },
  }
  globalThis.FolivantPlugin_sample = {runtime: comparison, comparison}`

const app = createApp(() =>
  h(ElementsRoot, () => [
    Object.entries(requests).map(([name, request]) => h(Button, {onClick: () => open(request)}, () => name)),
    h("output", log.join("\n")),
    h(FileComparisonHost),
  ]),
)
app.use(createPinia()).use(i18n)
await installPlugin(
  {
    id: "sample",
    name: "Sample",
    version: "1.0.0",
    supportedExtensions: [".sample"],
    comparisonEntry: "plugin.js",
  },
  script,
)
applyThemeVariables(BUILTIN_THEMES[0]!)
app.mount("#app")
await setDocumentRendererReady()
