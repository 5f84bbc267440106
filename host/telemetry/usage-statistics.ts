/*
 * Keeps the user's consent, sums up what happens and sends it as reports over HTTP. Consent and
 * unsent reports form a state that is read from a file when first needed and again when the
 * endpoint changes; counts stay in memory until a report takes them. A round loads the state,
 * drops old reports, queues a new one and uploads from the front of the queue. These steps span
 * several awaits, so they run through inTurn. Counting looks at the loaded state directly, so
 * events before the first load are dropped.
 */
import {randomUUID} from "node:crypto"
import {release} from "node:os"
import {serviceUrl} from "../../config/folivant-services"
import {createTurns, errorMessage, isRecord} from "../../packages/core"
import type {ServiceRegion} from "../../packages/core/channels/region"
import type {TelemetryPreferences} from "../../packages/core/channels/telemetry"
import type {Size} from "../../shell"
import {logErrorEvent, logEvent} from "../logging"
import {networkFetch} from "../network"
import type {StateFile} from "../state-file"
import {coversEndpoint, telemetryEndpoint} from "./endpoint"
import {UsageCounts} from "./usage-counts"

/** Terms under which the user agrees to anything. A new version asks everybody again. */
export const TELEMETRY_POLICY_VERSION = "2026-10-30.2"

const HOUR = 3_600_000
/**
 * In milliseconds, like Date.now(): reports that couldn't be delivered for 30 days are given up.
 */
const OLDEST = 30 * 24 * HOUR
/**
 * At one report an hour, a full queue means a little over five days without delivery (128 / 24).
 */
const LONGEST_QUEUE = 128
/**
 * Time in use is sampled, not measured: a glance that finds the application in use adds 15
 * seconds, so four of them make a minute.
 */
const GLANCE_SECONDS = 15

interface UsageState {
  version: string
  /** The consent belongs to this recipient alone. */
  consentEndpoint: string
  usage: boolean
  consentUpdatedAt: string
  /** The installation has been counted. */
  installed: boolean
  /**
   * New reports are added at the end, so the first is the oldest.
   */
  queue: {createdAt: number; report: Record<string, unknown>}[]
}

interface UsageOptions {
  file: StateFile
  region: {
    currentRegion(): ServiceRegion
    getRegion(): Promise<ServiceRegion>
    runInRegion<Result>(operation: (region: ServiceRegion) => Promise<Result>): Promise<Result>
  }
  app: {version: string; locale: string; isPackaged: boolean; folders: {resources: string}}
  identity(): Promise<{installationId: string}>
  screen(): Promise<Size>
  /** Whether the user works with the application at the moment. */
  isInUse(): Promise<boolean>
}

/**
 * Leaves createdAt unchecked. An entry without one fails the comparison in dropOldReports and goes
 * there.
 */
const isQueuedReport = (entry: unknown): entry is UsageState["queue"][number] =>
  isRecord(entry) && isRecord(entry.report)

/**
 * Reports carry a coarse screen size: 1920 by 1080 becomes 2000 by 1100, with steps of 200 and
 * 100.
 */
const roundTo = (step: number, value: number) => Math.round(value / step) * step

/**
 * Usage statistics: off until the user joins them, and only where there is a service that takes them. What happens
 * is summed up and sent about once an hour.
 */
export class UsageStatistics {
  private readonly counts = new UsageCounts()
  /**
   * Unset before the first load and after leaveRegion; count, noteError and glance do nothing
   * then.
   */
  private state?: UsageState
  private theme = "unknown"
  /**
   * Not saved, unlike installed, so each run of the application can count a launch of its own.
   */
  private isLaunchCounted = false
  private isScheduled = false
  /** Steps that read or write the state follow one another. */
  private readonly inTurn = createTurns()
  /** Ends the reports that are on their way. */
  private sending?: AbortController

  constructor(private readonly options: UsageOptions) {}

  /**
   * Worked out at each call, because the region may have changed; empty when there is nowhere to
   * report to.
   */
  private endpoint() {
    const {app, region} = this.options
    return telemetryEndpoint(region.currentRegion(), app.isPackaged)
  }

  /** Whoever runs the sources sees what is sent. */
  private tellDeveloper(text: string) {
    if (!this.options.app.isPackaged) console.info(`[telemetry] ${text}`)
  }

  // ------------------------------------------------------------------------------ state

  private async load(): Promise<UsageState> {
    const {file, app, region} = this.options
    if (app.isPackaged) await region.getRegion()
    const consentEndpoint = this.endpoint()
    // The cached state serves as long as the endpoint is the same. Otherwise the file is read
    // again and its consent checked against the new address. Callers must be inside inTurn, or two
    // loads could each build a state and one would lose its changes.
    if (this.state?.consentEndpoint === consentEndpoint) return this.state
    const stored = await file.read().catch(() => undefined)
    const fresh: UsageState = {
      version: TELEMETRY_POLICY_VERSION,
      consentEndpoint,
      usage: false,
      consentUpdatedAt: "",
      installed: false,
      queue: [],
    }
    const isValid =
      isRecord(stored) &&
      stored.version === TELEMETRY_POLICY_VERSION &&
      coversEndpoint(stored.consentEndpoint, consentEndpoint) &&
      Array.isArray(stored.queue)
    // Copied field by field, so a value of the wrong type counts as no consent. The current
    // endpoint replaces the stored one, which matters when coversEndpoint accepted the former
    // address. Without consent a stored queue is discarded.
    this.state = isValid
      ? {
          ...fresh,
          usage: stored.usage === true,
          consentUpdatedAt: String(stored.consentUpdatedAt ?? ""),
          installed: stored.installed === true,
          queue: stored.usage === true ? (stored.queue as unknown[]).filter(isQueuedReport) : [],
        }
      : fresh
    // A missing or unparsable file leaves stored undefined and isn't a reset, so nothing is
    // written for it. A readable file that fails the check is overwritten at once, with its old
    // queue.
    const isReset = stored !== undefined && !isValid
    if (isReset) await file.write(this.state)
    this.dropOldReports(this.state)
    const {usage, queue} = this.state
    this.tellDeveloper(
      `endpoint=${consentEndpoint || "not configured"} usage=${usage} pending=${queue.length}`,
    )
    if (isReset)
      this.tellDeveloper(
        "Recipient or policy changed. Enable usage statistics again in Preferences to resume reporting.",
      )
    else if (!usage)
      this.tellDeveloper(
        "Reporting disabled. No statistics will be sent until Help improve Folivant is enabled.",
      )
    return this.state
  }

  private dropOldReports(state: UsageState) {
    state.queue = state.queue.filter(({createdAt}) => createdAt > Date.now() - OLDEST)
  }

  private viewOf({usage, consentEndpoint}: UsageState): TelemetryPreferences {
    return {usage, device: false, available: Boolean(consentEndpoint), endpoint: consentEndpoint}
  }

  getPreferences(): Promise<TelemetryPreferences> {
    return this.inTurn(async () => this.viewOf(await this.load()))
  }

  async setPreferences(choice: unknown): Promise<TelemetryPreferences> {
    // Anything that isn't a record becomes an empty one and fails the check below.
    const {usage, device} = isRecord(choice) ? choice : {}
    if (typeof usage !== "boolean" || device === true)
      throw new Error("Invalid analytics preferences; device registration is not analytics")
    // A running upload holds the turn and may wait 5 seconds for each report. Ending it lets the
    // choice through soon; inside the turn, this line would first wait for that upload to finish.
    this.sending?.abort()
    const view = await this.options.region.runInRegion(() =>
      this.inTurn(async () => {
        const state = await this.load()
        state.usage = usage
        state.consentUpdatedAt = new Date().toISOString()
        if (!usage) this.forget(state)
        await this.options.file.write(state)
        this.tellDeveloper(`usage=${usage} endpoint=${state.consentEndpoint}`)
        return this.viewOf(state)
      }),
    )
    // Outside the turn and not awaited: the window gets its answer without waiting for the
    // network, and schedule catches failures of the report.
    if (usage) void this.schedule()
    return view
  }

  /**
   * Empties both places where unsent facts are kept. The caller still has to write the file.
   */
  private forget(state: UsageState) {
    state.queue = []
    this.counts.clear()
  }

  /** A consent given for the servers of one region doesn't hold for those of another one. */
  leaveRegion() {
    return this.inTurn(async () => {
      const state = await this.load()
      state.usage = false
      this.forget(state)
      await this.options.file.write(state)
      // Makes the next load read the file again, even if the new region has the same endpoint. The
      // write above must come first, so that it finds the consent withdrawn.
      this.state = undefined
      this.isLaunchCounted = false
    })
  }

  isEnabled(): Promise<boolean> {
    return this.options.region.runInRegion(() => this.inTurn(async () => (await this.load()).usage))
  }

  // ------------------------------------------------------------------------------ counting

  count(operation: string) {
    if (this.state?.usage) this.counts.count(operation)
  }

  /** The theme in use, if it is one that everybody has. */
  setTheme(theme: string) {
    if (theme === "github-light" || theme === "github-dark") this.theme = theme
  }

  /**
   * The message and places outside the resources folder are left out by codeLocations.
   */
  noteError(stack: string) {
    if (this.state?.usage) this.counts.addDiagnostic(stack, this.options.app.folders.resources)
  }

  // ------------------------------------------------------------------------------ reports

  private async describe(installationId: string) {
    const {app, screen} = this.options
    const {width, height} = await screen()
    return {
      event_id: randomUUID(),
      event: "statistics",
      installation_id: installationId,
      app_version: app.version,
      platform: process.platform,
      os_version: release(),
      arch: process.arch,
      locale: app.locale || "unknown",
      policy_version: TELEMETRY_POLICY_VERSION,
      screen_width: roundTo(200, width),
      screen_height: roundTo(100, height),
      theme: this.theme,
      window_style: "frameless",
    }
  }

  /**
   * Makes one report of the counts and saves it before anything is sent. Without a device identity
   * it returns early: the counts stay, and the round still uploads what was queued before.
   */
  private async queueReport(state: UsageState) {
    let installationId: string
    try {
      ;({installationId} = await this.options.identity())
    } catch (error) {
      logErrorEvent("telemetry.device_identity.failed", error)
      return
    }
    // Counted before the check for emptiness, so the first report of a run goes out even if
    // nothing else has happened.
    if (!state.installed) this.counts.count("install")
    state.installed = true
    if (!this.isLaunchCounted) this.counts.count("launch")
    this.isLaunchCounted = true
    // With a full queue the counts aren't taken; they go on adding up for a later report.
    if (state.queue.length >= LONGEST_QUEUE || this.counts.isEmpty) return
    // Awaited before take() empties the counts, so a failure here loses none of them.
    const facts = await this.describe(installationId)
    state.queue.push({createdAt: Date.now(), report: {...facts, ...this.counts.take()}})
    await this.options.file.write(state)
  }

  /**
   * A report leaves the queue only after post has succeeded; an error ends the loop and keeps it
   * at the front. Saving after each removal means that a restart repeats one report at most, under
   * the event_id it got when queued.
   */
  private async upload(state: UsageState) {
    this.sending = new AbortController()
    const {signal} = this.sending
    while (state.queue.length) {
      await this.post(state.consentEndpoint, state.queue[0]!.report, signal)
      state.queue.shift()
      await this.options.file.write(state)
    }
  }

  /**
   * Must throw whenever delivery is in doubt, since upload removes the report if it returns.
   * Redirects, timeouts, an abort and any status outside 200 to 299 all do so.
   */
  private async post(endpoint: string, report: Record<string, unknown>, signal: AbortSignal) {
    // The address of a region's service names the version of its interface already.
    const hasVersion = this.options.app.isPackaged && !process.env.FOLIVANT_TELEMETRY_URL
    // For a packaged application, a configured endpoint ending in /api gives
    // /api/telemetry/events. An endpoint from the environment variable gets /v1/telemetry/events
    // appended.
    const address = `${endpoint}${hasVersion ? "" : "/v1"}/telemetry/events`
    const response = await networkFetch(address, {
      method: "POST",
      redirect: "error",
      headers: {"Content-Type": "application/json"},
      body: JSON.stringify(report),
      signal: AbortSignal.any([signal, AbortSignal.timeout(5000)]),
    })
    const {status, ok} = response
    logEvent(ok ? "info" : "warn", "telemetry.request.result", {status})
    this.tellDeveloper(`POST ${address} ${status}`)
    if (!ok) throw new Error(`Telemetry request failed (${status})`)
    // The content isn't used, but an answer that isn't JSON throws here and so keeps the report
    // queued.
    await response.json()
  }

  private async report() {
    const state = await this.load()
    if (!state.usage || !state.consentEndpoint) return
    this.dropOldReports(state)
    await this.queueReport(state)
    await this.upload(state)
  }

  /** Reports now and every hour from now on. A failure waits for the next hour. */
  async schedule() {
    // Only the first call starts the timers; later ones, from the timer or after joining, just
    // report. Both timers run without consent too, so report and glance check it themselves.
    if (!this.isScheduled) {
      this.isScheduled = true
      // Without unref, the timers alone would keep the process running.
      setInterval(() => void this.schedule(), HOUR).unref()
      setInterval(() => void this.glance(), GLANCE_SECONDS * 1000).unref()
    }
    try {
      await this.options.region.runInRegion(() => this.inTurn(() => this.report()))
    } catch (error) {
      logErrorEvent("telemetry.request.failed", error)
      this.tellDeveloper(`report deferred: ${errorMessage(error)}`)
    }
  }

  private async glance() {
    // Consent is checked first, so the user's activity isn't looked at without it.
    if (this.state?.usage && (await this.options.isInUse())) this.counts.addActiveTime(GLANCE_SECONDS)
  }

  /** Sends one made-up report to the service in use, from a run from the sources. */
  async sendTest(): Promise<{accepted: true; eventId: string; status: number}> {
    if (this.options.app.isPackaged)
      throw new Error("Production telemetry tests are only available in development mode")
    // Works apart from the state: the counts, the queue and the file stay as they are.
    const {installationId} = await this.options.identity()
    const facts = await this.describe(installationId)
    const theme = facts.theme === "unknown" ? "github-light" : facts.theme
    const report = {...facts, theme, operations: {new_window: 1}, active_minutes: 0, diagnostics: []}
    const response = await networkFetch(serviceUrl("github", "telemetry/events"), {
      method: "POST",
      redirect: "error",
      headers: {"Content-Type": "application/json"},
      body: JSON.stringify(report),
      signal: AbortSignal.timeout(10_000),
    })
    const {status} = response
    // An answer that isn't JSON becomes a record with an error, whose text the check below throws.
    const answer: unknown = await response.json().catch(error => ({error: errorMessage(error)}))
    const {accepted, error} = isRecord(answer) ? answer : {}
    // Success takes both a good status and accepted: true. A 200 without it fails with the
    // server's error text or, lacking that, with the status.
    if (!response.ok || accepted !== true)
      throw new Error(String(error ?? `Production telemetry test failed (${status})`))
    return {accepted: true, eventId: facts.event_id, status}
  }
}
