import "./workspace-agent"

export {editorRepo, type QzEditorRepo} from "./editor-repo"
