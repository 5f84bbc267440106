export {registerWorkspaceDatabaseIpc} from "./requests"
