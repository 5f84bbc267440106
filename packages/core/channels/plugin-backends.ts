/** Background services of plugins, which run on the host. */
import {request} from "../channel"

export interface BackendActivation {
  id: string
  /** False stops this window's use of the backend. */
  enabled: boolean
  version: string
}

export interface BackendRequest {
  id: string
  method: string
  payload: unknown
}

export const activate = request<[activation: BackendActivation], void>("pluginBackends/activate")
export const requestBackend = request<[request: BackendRequest], unknown>("pluginBackends/requestBackend")
