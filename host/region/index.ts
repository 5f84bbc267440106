export {createRegionStore} from "./region-store"
export {registerRegionIpc} from "./requests"
