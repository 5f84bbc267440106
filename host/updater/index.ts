export {registerUpdaterIpc} from "./requests"
