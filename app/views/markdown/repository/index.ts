export {editorRepo, type QzEditorRepo} from "./editor-repo"
