/*
 * Holds the English words of the editor, grouped by the part that shows them. `editorTexts` hands
 * them out for the locale "en" exactly; another value, such as "en-US" or undefined, gets the
 * Chinese ones. The type comes from those Chinese texts through a type import, so this module
 * loads nothing of them at run time.
 */
import type {zh} from "./zh"

/**
 * Callers share this one object, so a field changed at run time would change for all of them.
 * "{server}" is plain text here, to be filled in where the message is used.
 */
export const en: typeof zh = {
  blockTools: {
    label: "Block tools",
    toc: "Table of contents",
    showSource: "Show source",
    hideSource: "Hide source",
    enlarge: "View enlarged",
    copyImage: "Copy picture",
    copyText: "Copy text",
    copyBlock: "Copy block",
    copied: "Copied",
    remove: "Delete block",
  },
  pictures: {
    nothingToCopy: "There is no picture to copy",
    unreadable: "The picture could not be read",
  },
  diagrams: {
    plantumlLoading: "Loading the PlantUML picture…",
    plantumlUnreachable: "The PlantUML picture could not be loaded. Check the connection to {server}",
    plantumlTimeout: "The PlantUML server did not answer in time: {server}",
  },
  viewer: {
    image: "Image viewer",
    formula: "Formula viewer",
    close: "Close (Esc)",
    formulaCaption: "Formula",
    formulaPreview: "Formula",
    formulaZoom: "Zoom",
    zoomIn: "Zoom in",
    zoomOut: "Zoom out",
    fitToWindow: "Fit to window",
    oneToOne: "Actual size",
    rotateLeft: "Rotate left",
    rotateRight: "Rotate right",
    flipHorizontal: "Flip horizontally",
    flipVertical: "Flip vertically",
  },
  surface: {
    editor: "Markdown editor",
    tail: "Empty line at document end",
    placeholder: "Type / to insert",
  },
  review: {
    label: "AI proposed change",
    heading: "Proposed change",
    before: "Before",
    after: "After",
    empty: "(empty)",
    accept: "Accept",
    reject: "Reject",
    all: "Accept all",
  },
  frontMatter: {
    invalid: "Invalid YAML",
    empty: "No properties",
  },
  tableSize: {
    rows: "Rows",
    columns: "Columns",
    confirm: "OK",
  },
  insertions: {
    placeGone: "The text changed where this was to go. Insert it again.",
  },
}
