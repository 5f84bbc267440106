export {type CodeEditorOptions, createQzCodeEditor, QzCodeEditor} from "./code-editor"
export type {CodeEditorSnapshot} from "./snapshot"
