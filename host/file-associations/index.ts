export {registerFileAssociationIpc} from "./requests"
