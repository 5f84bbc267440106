export {registerGraphIpc} from "./register"
