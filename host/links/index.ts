export {registerLinkIpc} from "./requests"
