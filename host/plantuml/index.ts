export {registerPlantumlIpc} from "./requests"
