import {createPinia, setActivePinia} from "pinia"
import {type ComponentPublicInstance, createApp, nextTick} from "vue"
import {replaceServiceConfig} from "../../config/folivant-services"
import {keyboardOf} from "../../editor/keyboard"
import {registerWorkspaceHostTools} from "../ai"
import {detectLocale, i18n, setCurrentLocale, setSystemLanguage} from "../i18n"
import {provideMarkdownPreview} from "../plugins/markdown-preview"
import {appRouter} from "../router"
import {enterText, getPageParameter, languageApi, logRendererError, watchTyping} from "../services"
import {useFileTreeStore} from "../stores"
import {provideDocumentNotices, provideStandaloneMarkdownEditor} from "../views"
import App from "../workbench/start/App.vue"
import {tellComponentError} from "./component-errors"
import {markStartupMilestone} from "./milestones"
import {removeBootOverlay} from "./overlays"

const nextFrame = () => new Promise(resolve => requestAnimationFrame(resolve))

async function chooseLocale() {
  try {
    const {system, preferred} = await languageApi.initial()
    setSystemLanguage(system)
    setCurrentLocale(preferred ?? detectLocale())
  } catch {
    setCurrentLocale(detectLocale())
  }
}

function componentName(instance: ComponentPublicInstance | null): string {
  const {name, __name} = (instance?.$options ?? {}) as {name?: string; __name?: string}
  const found = name ?? __name ?? ""
  return /^[\w.-]{1,100}$/.test(found) ? found : "unknown"
}

/** The host may use other addresses than the shipped ones. */
function takeServiceAddresses() {
  const services = getPageParameter("services")
  if (services) replaceServiceConfig(JSON.parse(services))
}

/** Shows a document again in which the user writes, unless they turn elsewhere before. */
function returnToDocument(path: string) {
  const tree = useFileTreeStore()
  const tab = tree.findTab(path)
  if (tab) void enterText(path, {open: signal => tree.updateActiveFile(tab, "tab", signal)})
}

/** Starts the window: its language, its stores and its screens. */
export async function bootstrapRenderer() {
  takeServiceAddresses()
  await chooseLocale()
  const app = createApp(App)
  app.config.errorHandler = (error, instance, hook) => {
    logRendererError("renderer.component.failed", error, {hook, component: componentName(instance)})
    console.error("[component error]", hook, error)
    // What a part that has gone was still waiting for concerns nobody.
    if (!instance?.$.isUnmounted) void tellComponentError(error)
  }
  const stores = createPinia()
  app.use(stores)
  app.use(appRouter)
  // Code outside components reaches the stores from here on.
  setActivePinia(stores)
  provideMarkdownPreview()
  provideStandaloneMarkdownEditor()
  provideDocumentNotices()
  watchTyping()
  keyboardOf(document).reopen = returnToDocument
  registerWorkspaceHostTools()
  app.use(i18n)
  app.mount("#app")
  markStartupMilestone("Vue mounted")
  await nextTick()
  await nextFrame()
  await nextFrame()
  markStartupMilestone("UI ready to render")
  removeBootOverlay()
}
