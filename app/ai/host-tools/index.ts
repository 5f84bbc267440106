import type {QzEditor} from "../../../editor/api"
import {keyboardOf} from "../../../editor/keyboard"
import {getEditorAgentAPI, getTextEditorContextAPI, getWorkspaceAgentAPI} from "../../../packages/plugin-core"
import {registerHostTools, untilTypingPauses} from "../../services"
import {useExtensionTabsStore} from "../../stores"
import type {WorkspaceAgentAPI} from "../workspace/workspace-agent-api"
import {createHostToolHandler} from "./host-tools"
import {openDocument} from "./open-document"
import type {HostToolAdapters} from "./tool"

const workspace = () => getWorkspaceAgentAPI<WorkspaceAgentAPI>()

/** What assistants work on in this window. */
const hostToolAdapters: HostToolAdapters = {
  workspace,
  // The window registers its own editors, which can do more than the contract with plugins asks.
  editor: () => getEditorAgentAPI() as unknown as QzEditor,
  textEditor: getTextEditorContextAPI,
  revealDocument: () => useExtensionTabsStore().showDocument(),
  openDocument: (fileId, signal) =>
    keyboardOf(document).showUnasked(() => openDocument(workspace(), fileId, signal)),
  untilUserPauses: untilTypingPauses,
}

/** Lets assistants read this window's workspace and propose edits, as far as the user allows it. */
export function registerWorkspaceHostTools() {
  registerHostTools(createHostToolHandler(hostToolAdapters))
}
