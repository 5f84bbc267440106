export {editorRepo, type QzEditorRepo} from "./editorRepo"
