export type {AiActivity} from "./activity"
export {registerAiIpc} from "./requests"
