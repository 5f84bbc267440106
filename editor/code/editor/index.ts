export {type CodeEditorOptions, createQzCodeEditor, QzCodeEditor} from "./code-editor"
export {type CodeEditorPlace, type CodeEditorSnapshot, placeOf} from "./snapshot"
