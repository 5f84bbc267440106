export {
  ApplicationWindows,
  type ApplicationWindowsOptions,
  type CreateWindowOptions,
} from "./application-windows"
export {registerShellIpc, registerWindowIpc, type ShellIpcOptions} from "./requests"
