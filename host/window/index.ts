export {ApplicationWindows, type CreateWindowOptions} from "./application-windows"
export {registerShellIpc, registerWindowIpc} from "./requests"
