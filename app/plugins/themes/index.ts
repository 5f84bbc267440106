export {DOCUMENT_STYLE_API_CSS, THEME_DOCUMENT_CSS} from "../../../editor/themes"
export * from "./applyTheme"
export * from "./builtinThemes"
export * from "./lastLook"
