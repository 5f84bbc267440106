export {ApplicationFolders} from "./application-folders"
export {registerApplicationIpc} from "./requests"
