export {registerSearchIpc} from "./requests"
