export {createRegionStore, type RegionStore} from "./region-store"
export {registerRegionIpc} from "./requests"
