import * as backends from "../../../packages/core/channels/plugin-backends"
import * as market from "../../../packages/core/channels/plugin-market"
import * as region from "../../../packages/core/channels/region"
import {ask, getBridge, requester, subscriber} from "../bridge"

export const pluginMarketApi = {
  /** The network region that the market uses. */
  getSource: requester(region.getRegion),
  /** Answers the region in force afterwards. */
  setSource: requester(region.setRegion),
  onSourceChanged: subscriber(region.regionChanged),
  catalog: requester(market.catalog),
  importArchive: requester(market.importArchive),
  download: requester(market.download),
  remove: requester(market.remove),
  shipped: requester(market.shipped),
  onProgress: subscriber(market.progress),
}

export const pluginBackendApi = {
  activate: async (id: string, enabled: boolean, version: string) =>
    ask(getBridge(), backends.activate, {id, enabled, version}),
  request: async (id: string, method: string, payload?: unknown) =>
    ask(getBridge(), backends.requestBackend, {id, method, payload}),
}
