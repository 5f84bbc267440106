export {registerApplicationIpc} from "./requests"
