export type {AccountModels} from "./account-models"
export {registerAccountIpc} from "./requests"
