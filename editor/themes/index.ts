import documentStyle from "./document-style.css?inline"
import documentThemes from "./document-themes.css?inline"

/** The document variables of the built-in themes; exported documents carry the same text. */
export const THEME_DOCUMENT_CSS: string = documentThemes

/** The rules that apply the document variables to rendered documents. */
export const DOCUMENT_STYLE_API_CSS: string = documentStyle
