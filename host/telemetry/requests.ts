/*
 * Connects the usage statistics to the rest of the host. It builds one UsageStatistics from a
 * state file, the device identity, the screen size and an in-use check, then serves the telemetry
 * channel by forwarding calls to it. New windows and region changes reach the same object, which
 * the caller gets back.
 */
import {join} from "node:path"
import * as telemetry from "../../packages/core/channels/telemetry"
import type {Shell} from "../../shell"
import type {Ipc} from "../ipc"
import type {RegionStore} from "../region"
import {StateFile} from "../state-file"
import type {ApplicationWindows} from "../window"
import {deviceIdentity} from "./device-identity"
import {UsageStatistics} from "./usage-statistics"

interface TelemetryIpcOptions {
  shell: Pick<Shell, "app" | "desktop">
  ipc: Ipc
  windows: ApplicationWindows
  networkRegion: RegionStore
}

/** Lets windows read and change whether the user takes part in the usage statistics, and tell what to count. */
export function registerTelemetryIpc({shell, ipc, windows, networkRegion}: TelemetryIpcOptions) {
  const {app, desktop} = shell
  const usage = new UsageStatistics({
    app,
    region: networkRegion,
    file: new StateFile(join(app.folders.userData, "appConfig", "telemetry.json"), 0o600),
    identity: () => deviceIdentity(),
    screen: async () => (await desktop.primaryDisplay()).bounds,
    // A focused main window isn't enough: once the idle time reaches 60, the time no longer counts
    // as use.
    isInUse: async () =>
      windows.mainWindows().some(({isFocused}) => isFocused) && (await desktop.idleTime()) < 60,
  })
  networkRegion.onBeforeRegionChange(() => usage.leaveRegion())
  windows.onCreated(() => usage.count("new_window"))

  ipc.serve(telemetry, {
    getPreferences: () => usage.getPreferences(),
    setPreferences: (_, choice) => usage.setPreferences(choice),
    // Opting out does the deleting: setPreferences empties the unsent queue and the counts, and
    // saves that before this answers.
    async deleteReports() {
      await usage.setPreferences({usage: false})
      return {deleted: true}
    },
    testSend: () => usage.sendTest(),
    track: (_, operation) => usage.count(operation),
    context: (_, theme) => usage.setTheme(theme),
    diagnostic: (_, stack) => usage.noteError(stack),
  })
  return usage
}
