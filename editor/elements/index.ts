// Small interface elements that the editor and the workbench share. The icon is there at once; the others load on
// first use, and what was made of them before comes to life then.
import "./svg"

export {iconMarkup} from "./icon-markup"
export {MENU_ICONS} from "./menu-icons"
export type {VKSelect} from "./select"
export type {VKSuggestInput} from "./suggest-input"
export type {TableSize} from "./table-sizer"
export type {VKTooltip} from "./tooltip"

const modules = {
  "vk-select": () => import("./select"),
  "vk-suggest-input": () => import("./suggest-input"),
  "vk-grid-sizer": () => import("./table-sizer"),
  "vk-table-sizer": () => import("./table-sizer"),
  "vk-tooltip": () => import("./tooltip"),
}

/** Makes an element for whichever window it then stands in: only this page knows what its name means. */
export const createPageElement = <Tag extends keyof typeof modules | "vk-svg">(tag: Tag) =>
  document.createElement(tag)

/** Loads the module that registers an element. */
export const loadElement = async (tag: keyof typeof modules): Promise<void> => {
  await modules[tag]()
}
