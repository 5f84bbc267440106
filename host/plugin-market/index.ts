export {registerPluginMarketIpc} from "./requests"
