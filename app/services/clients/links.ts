import * as links from "../../../packages/core/channels/links"
import {requester, subscriber} from "../bridge"

/** Links between the files of a workspace. */
export const linksApi = {
  resolve: requester(links.resolveLink),
  linksOf: requester(links.linksOf),
  graph: requester(links.linkGraph),
  suggestFiles: requester(links.suggestFiles),
  /** Calls the listener for every change of files and unsaved notes. */
  onChange: subscriber(links.linksChanged),
}
