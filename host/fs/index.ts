export {registerFsIpc} from "./requests"
