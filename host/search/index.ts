export {registerSearchIpc} from "./register"
