export {registerDialogIpc} from "./requests"
