export {registerApplicationIpc} from "./register"
