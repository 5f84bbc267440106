export {registerExportIpc} from "./requests"
