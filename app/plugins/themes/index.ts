export {DOCUMENT_STYLE_API_CSS, THEME_DOCUMENT_CSS} from "../../../editor/themes"
export * from "./apply-theme"
export * from "./builtin-themes"
export * from "./last-look"
