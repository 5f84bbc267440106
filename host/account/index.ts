export {registerAccountIpc} from "./requests"
