export type {FileObserver} from "./folder-watches"
export {registerFsIpc} from "./requests"
