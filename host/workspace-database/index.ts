export {registerWorkspaceDatabaseIpc} from "./requests"
export {loadDatabaseEngine} from "./stored-database"
