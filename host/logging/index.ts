export {installLogging} from "./install"
export {flushLogsOnQuit, logErrorEvent, logEvent, timeOperation} from "./log"
export {observeRequest} from "./observe"
