export {registerDialogIpc, registerExportIpc} from "./register"
