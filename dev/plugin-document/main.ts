// A small plugin that edits text files, in the place where the application shows documents of plugins.
import {createPinia} from "pinia"
import {createApp, defineComponent, h, onBeforeUnmount, reactive, ref} from "vue"
import {
  getPageParameter,
  initializeDocumentLifecycle,
  PluginDocument,
  setDocumentRendererReady,
} from "../../app/services"
import PluginDocumentHost from "../../app/views/plugin/PluginDocumentHost.vue"
import {installPlugins} from "../install-plugins"
import "../../app/elements/look/base.css"
import "../../app/elements/look/tokens.css"

const runtime = defineComponent({
  props: {filePath: {type: String, required: true}, fileName: String},
  emits: ["saved", "error"],
  setup({filePath}, {emit, expose}) {
    const shown = reactive({text: "", isFrozen: false})
    const document = new PluginDocument({
      changed(text) {
        shown.text = text
      },
      // Freezes the field before handing over its text, so that nothing typed later is missing
      // from what was captured.
      prepare() {
        shown.isFrozen = true
        document.capture(shown.text)
      },
      resume() {
        shown.isFrozen = false
      },
      error: error => emit("error", error),
      saved: () => emit("saved"),
    })
    document.open(filePath).catch(error => emit("error", error))
    onBeforeUnmount(() => document.dispose())
    expose({
      documentProtocolVersion: 1,
      prepare: () => document.prepare(),
      resume: () => document.resume(),
      // A failed flush is reported as an `error` event and its promise still resolves, whereas
      // `prepare` and `retry` pass on what the document returns.
      flush: () => document.flush().catch(error => emit("error", error)),
      getDraft: () => document.draft(),
      retry: () => document.retry(),
      discard: () => document.discard(),
    })
    return () =>
      h("textarea", {
        value: shown.text,
        readonly: shown.isFrozen,
        style: "flex: 1; border: 0; padding: 16px; font: inherit",
        onInput({target}: Event) {
          // Comes before telling the document, since `prepare` captures `shown.text` and has to
          // find the latest input there.
          shown.text = (target as HTMLTextAreaElement).value
          document.change(shown.text)
        },
      })
  },
})

const manifest = {
  id: "sample",
  name: "Sample",
  version: "1.0.0",
  supportedExtensions: [".sample"],
  runtimeEntry: "plugin.js",
  documentProtocolVersion: 1,
}
// Puts the runtime straight into globals, one for each of the two plugin ids installed below, so
// both ids share one component.
Object.assign(globalThis, {FolivantPlugin_sample: {runtime}, FolivantPlugin_outdated: {runtime}})

const path = getPageParameter("open-file") ?? ""
/**
 * Reactive and read during rendering, so that `pluginPage.show` makes the host render again with
 * another plugin id.
 */
const shown = reactive({pluginId: "sample"})
const host = ref<{flush(): Promise<void>}>()
const page = {
  // The file's name is what follows the last slash. Without a slash `lastIndexOf` gives -1, and
  // the slice from 0 keeps the whole path.
  render: () =>
    h(PluginDocumentHost, {
      ...shown,
      ref: host,
      file: {path, name: path.slice(path.lastIndexOf("/") + 1)},
    }),
}

const app = createApp(page).use(createPinia())
// The two manifests differ in id and protocol: "outdated" declares version 0, while the shared
// runtime exposes 1. Waiting here means that the host first renders after both are installed.
await installPlugins([manifest, {...manifest, id: "outdated", documentProtocolVersion: 0}])
initializeDocumentLifecycle(() => false)
app.mount("#app")
await setDocumentRendererReady()

declare global {
  var pluginPage: {show(pluginId: string): void; flush(): Promise<void>}
}
globalThis.pluginPage = {
  show(pluginId) {
    shown.pluginId = pluginId
  },
  // Resolves without doing anything while no host is mounted.
  flush: async () => host.value?.flush(),
}
