export {registerPluginBackendIpc} from "./requests"
