export {registerCompanionIpc} from "./requests"
