export {registerWorkspaceHostTools} from "./host-tools"
export {searchWorkspaceText} from "./workspace/search-text"
export {createWorkspaceAgentAPI} from "./workspace/workspace-agent-api"
