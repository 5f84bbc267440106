export {ApplicationWindows, type CreateWindowOptions} from "./application-windows"
export {openExternal} from "./external"
export {registerShellIpc, registerWindowIpc} from "./requests"
