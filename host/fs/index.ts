export {createFileApi, type FileApi} from "./file-api"
export {registerFsIpc} from "./requests"
