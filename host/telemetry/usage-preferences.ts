import {join} from "node:path"
import type {TelemetryPreferences} from "../../packages/core/channels/telemetry"
import {StateFile} from "../state-file"

/** Terms under which the user agrees to anything. A new version asks everybody again. */
export const TELEMETRY_POLICY_VERSION = "2026-10-30.2"

/**
 * Whether the user joined the usage statistics: no, until they say so. There is no server to report to, so
 * nothing is counted and nothing leaves the computer yet.
 */
export class UsagePreferences {
  constructor(private readonly file: StateFile) {}

  async get(): Promise<TelemetryPreferences> {
    const state = (await this.file.read().catch(() => null)) as Record<string, unknown> | null
    const usage = state?.version === TELEMETRY_POLICY_VERSION && state.usage === true
    return {usage, device: false, available: false, endpoint: ""}
  }

  async set(choice: unknown): Promise<TelemetryPreferences> {
    const {usage, device} = (choice ?? {}) as {usage?: unknown; device?: unknown}
    if (typeof usage !== "boolean" || device === true)
      throw new Error("Invalid analytics preferences; device registration is not analytics")
    await this.file.write({
      version: TELEMETRY_POLICY_VERSION,
      consentEndpoint: "",
      usage,
      consentUpdatedAt: new Date().toISOString(),
      installed: false,
      queue: [],
    })
    return this.get()
  }
}

/** Opens the choice that is kept in the user data folder. */
export const createUsagePreferences = (userData: string) =>
  new UsagePreferences(new StateFile(join(userData, "appConfig", "telemetry.json"), 0o600))
