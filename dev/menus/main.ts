// An editor with all that its menus offer, beside the small elements that they are made of.
import {createQzEditor} from "../../editor/api"
import {loadElement, MENU_ICONS} from "../../editor/elements"

const find = <Type extends Element>(selector: string) => document.querySelector<Type>(selector)!

const parameters = new URLSearchParams(location.search)
const locale = parameters.get("locale") ?? "en"

const editor = createQzEditor({
  element: find<HTMLElement>("#editor"),
  content: "# Title\n\nSome text\n",
  theme: parameters.get("theme") ?? "github-light",
  preferences: {locale, selectionMenu: true},
  onInsertImage: async ({name}) => ({src: `pictures/${name}`}),
})

for (const svg of Object.values(MENU_ICONS)) {
  const icon = document.createElement("vk-svg")
  Object.assign(icon, {svg, width: 22, height: 22})
  find("#icons").append(icon)
}

const loading = Promise.all([
  loadElement("vk-suggest-input"),
  loadElement("vk-table-sizer"),
  loadElement("vk-tooltip"),
])

const tools = {editor, loading}
Object.assign(window, tools)

declare global {
  interface Window extends Readonly<typeof tools> {}
}
