export * from "./closing"
export {default as EditorPane} from "./EditorPane.vue"
export {editingModes} from "./markdown/editing-modes"
export {editorRepo} from "./markdown/repository"
