export {type NetworkRequest, networkFetch, type ProxyChoice, routeKind} from "./network-client"
export {readBody, readChunks} from "./read-body"
