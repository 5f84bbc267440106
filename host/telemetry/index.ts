import {join} from "node:path"
import * as telemetry from "../../packages/core/channels/telemetry"
import type {Host} from "../host"
import {StateFile} from "../state-file"
import {UsagePreferences} from "./usage-preferences"

export {deviceIdentity} from "./device-identity"
export {TELEMETRY_POLICY_VERSION, type UsagePreferences} from "./usage-preferences"

/** Lets windows read and change whether the user takes part in the usage statistics. */
export function registerTelemetryIpc({ipc, shell}: Pick<Host, "ipc" | "shell">): UsagePreferences {
  const file = join(shell.app.folders.userData, "appConfig", "telemetry.json")
  const preferences = new UsagePreferences(new StateFile(file, 0o600))
  ipc.handle(telemetry.getPreferences, () => preferences.get())
  ipc.handle(telemetry.setPreferences, (_, choice) => preferences.set(choice))
  ipc.handle(telemetry.deleteReports, async () => {
    await preferences.set({usage: false})
    return {deleted: true} as const
  })
  return preferences
}
