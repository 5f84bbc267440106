export {registerGraphIpc} from "./requests"
