// Shows a sample document in a theme: alone, as the page's address says, or in the theme tab, which sends messages.
import {createQzEditor} from "../../editor/api"
import {type PreviewMessages, previewMessage, readPreviewMessage} from "../themes/preview-messages"
import sample from "./sample.md?raw"
import {createThemeSwitch, setRootTheme} from "./theme-switch"
import "../elements/look/fonts.css"
import "./page.css"

const parameters = new URLSearchParams(location.search)
const isEmbedded = parameters.get("embed") === "1"
document.body.dataset.embed = String(isEmbedded)

function postPreviewMessage<Kind extends keyof PreviewMessages>(kind: Kind, fields: PreviewMessages[Kind]) {
  // In a page that isn't framed, `parent` is the window itself, and the message would come back to
  // its own listener.
  if (isEmbedded && parent !== window) parent.postMessage(previewMessage(kind, fields), "*")
}

const canvas = document.querySelector<HTMLElement>("#theme-preview-canvas")
if (!canvas) throw new Error("Preview canvas is missing")
const editor = createQzEditor({
  element: canvas,
  content: sample,
  readOnly: true,
  preferences: {locale: "en"},
})
const applyThemePreview = createThemeSwitch(theme => editor.setTheme(theme), {
  applied: theme => postPreviewMessage("applied", {theme}),
  failed: (theme, message) => postPreviewMessage("error", {theme, message}),
})

if (isEmbedded)
  addEventListener("message", ({source, data}) => {
    // False for a message from any other window, which the next line then passes over. Listening
    // starts before `mounted` goes out, so a parent that answers it at once is heard.
    const message = source === parent && readPreviewMessage("set-theme", data)
    if (message && typeof message.theme === "string") applyThemePreview(message)
  })

const theme = parameters.get("theme") ?? "github-light"
// Embedded without a theme, the page just marks its root and waits for `set-theme`; no `applied`
// is sent for this.
if (isEmbedded && !parameters.has("theme")) setRootTheme({theme})
else {
  const mode = parameters.get("mode")
  // Awaited, so `applied` or `error` for the first theme comes before `mounted`. A mode other than
  // dark or light becomes undefined, which leaves the choice to the theme's name.
  await applyThemePreview({
    theme,
    mode: mode === "dark" || mode === "light" ? mode : undefined,
    cssUrl: parameters.get("css"),
    apiVersion: Number(parameters.get("api")),
  })
}
postPreviewMessage("mounted", {})
await document.fonts.ready
requestAnimationFrame(() => {
  document.body.dataset.ready = "true"
})
