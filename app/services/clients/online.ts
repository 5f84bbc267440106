import * as account from "../../../packages/core/channels/account"
import * as telemetry from "../../../packages/core/channels/telemetry"
import * as updater from "../../../packages/core/channels/updater"
import {ask, type BridgePage, getBridge, hear, requester, subscriber} from "../bridge"
import {reportOutcome} from "../errors"

export const accountApi = {
  status: async (options?: {includeWallet?: boolean}) =>
    ask(getBridge(), account.status, ...(options ? [options] : [])),
  /** Over the bridge of the page that asks, since that window comes back to the front. */
  login: async (page?: BridgePage) => ask(getBridge(page), account.login),
  logout: requester(account.logout),
  cancel: requester(account.cancel),
  /** The callback gets the bridge event first. */
  onChanged(callback: (event: unknown) => void) {
    const bridge = getBridge()
    const handle = bridge.on(account.changed.name, callback)
    return () => bridge.off(account.changed.name, handle)
  },
}

export const telemetryApi = {
  track: requester(telemetry.track),
  context: requester(telemetry.context),
  diagnostic: requester(telemetry.diagnostic),
  get: requester(telemetry.getPreferences),
  set: requester(telemetry.setPreferences),
  delete: requester(telemetry.deleteReports),
  testSend: requester(telemetry.testSend),
}

export const updaterApi = {
  /** Runs the hook before an update is installed, and answers the host when it is done or has failed. */
  onPrepare(hook: () => unknown) {
    const bridge = getBridge()
    return hear(bridge, updater.prepare, preparationId =>
      reportOutcome(hook, failure =>
        ask(bridge, updater.windowReady, preparationId, ...(failure ? [failure.message] : [])),
      ),
    )
  },
  check: requester(updater.check),
  ignoreVersion: requester(updater.ignoreVersion),
  download: requester(updater.download),
  install: requester(updater.install),
  getVersion: requester(updater.getVersion),
  getAuto: requester(updater.getAuto),
  setAuto: requester(updater.setAuto),
  getSystemInfo: requester(updater.getSystemInfo),
  onStatus: subscriber(updater.status),
}
