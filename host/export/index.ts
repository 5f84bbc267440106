export {registerDialogIpc, registerExportIpc} from "./requests"
