import * as telemetry from "../../packages/core/channels/telemetry"
import type {Ipc} from "../ipc"
import type {UsagePreferences} from "./usage-preferences"

/** Lets windows read and change whether the user takes part in the usage statistics. */
export function registerTelemetryIpc({ipc, usage}: {ipc: Ipc; usage: UsagePreferences}) {
  const countNothing = () => {}
  ipc.serve(telemetry, {
    getPreferences: () => usage.get(),
    setPreferences: (_, choice) => usage.set(choice),
    async deleteReports() {
      await usage.set({usage: false})
      return {deleted: true}
    },
    testSend() {
      throw new Error("There is no server that takes usage statistics")
    },
    track: countNothing,
    context: countNothing,
    diagnostic: countNothing,
  })
}
