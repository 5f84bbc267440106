import {join} from "node:path"
import {normalizeRegion, serviceUrl} from "../../config/folivant-services"
import {codedError, failure, hasCode} from "../../packages/core"
import type {ServiceRegion} from "../../packages/core/channels/region"
import * as channels from "../../packages/core/channels/region"
import type {Ipc} from "../ipc"
import {networkFetch} from "../network"
import {StateFile} from "../state-file"

type RegionHook = (region: ServiceRegion) => Promise<unknown> | unknown

interface RegionStoreOptions {
  file: StateFile
  /** The region is asked for over the network only when this answers true. */
  mayDetect(): Promise<boolean>
  /** Asks the maker's servers in which region the user is. Default: the global service interface. */
  detect?(): Promise<unknown>
  /** Tells the windows. */
  announce(region: ServiceRegion): void
}

async function askServers(): Promise<unknown> {
  const response = await networkFetch(serviceUrl("github", "network-source"), {
    redirect: "error",
    signal: AbortSignal.timeout(5000),
  })
  if (!response.ok) throw new Error(`Region detection failed (${response.status})`)
  return ((await response.json()) as {source?: unknown} | null)?.source
}

/**
 * The network region whose servers the application asks. It never changes while a request to them runs, so
 * that no request mixes two regions.
 */
export class RegionStore {
  private region: ServiceRegion = "github"
  /** The region was stored, detected or chosen; before, it is only assumed. */
  private isSettled = false
  private reading?: Promise<ServiceRegion>
  private running = 0
  private isSwitching = false
  private readonly hooks: RegionHook[] = []

  constructor(private readonly options: RegionStoreOptions) {}

  /** The region held now, without reading it. */
  currentRegion() {
    return this.region
  }

  get isChanging() {
    return this.isSwitching
  }

  /** Reads the region, or detects it once. Without leave to ask the network it is the global one for now. */
  getRegion(): Promise<ServiceRegion> {
    if (this.isSettled) return Promise.resolve(this.region)
    this.reading ??= this.read().finally(() => (this.reading = undefined))
    return this.reading
  }

  /** Runs a request to the maker's servers in the region, which stays the same meanwhile. */
  async runInRegion<Result>(operation: (region: ServiceRegion) => Promise<Result>): Promise<Result> {
    if (this.isSwitching) throw codedError("OVERTAKEN", failure("regionChanges"))
    this.running++
    try {
      return await operation(await this.getRegion())
    } finally {
      this.running--
    }
  }

  /** Hooks run in the order in which they were added, before the region changes; a failing one keeps it. */
  onBeforeRegionChange(hook: RegionHook) {
    this.hooks.push(hook)
  }

  async setRegion(value: unknown): Promise<ServiceRegion> {
    const region = normalizeRegion(value)
    if (this.isSwitching || this.running) throw failure("serviceBusy")
    this.isSwitching = true
    try {
      const isInForce = (await this.getRegion()) === region
      if (isInForce && this.isSettled) return region
      if (!isInForce) for (const hook of this.hooks) await hook(region)
      await this.options.file.write({source: region})
      this.settle(region)
      return region
    } finally {
      this.isSwitching = false
    }
  }

  private settle(region: ServiceRegion) {
    const isChange = region !== this.region
    this.region = region
    this.isSettled = true
    if (isChange) this.options.announce(region)
  }

  private async read(): Promise<ServiceRegion> {
    const stored = await this.stored()
    const region = stored ?? ((await this.options.mayDetect()) ? await this.detect() : undefined)
    if (!region) return this.region
    if (!stored) await this.options.file.write({source: region})
    this.settle(region)
    return region
  }

  private async stored(): Promise<ServiceRegion | undefined> {
    try {
      return normalizeRegion(((await this.options.file.read()) as {source?: unknown} | null)?.source)
    } catch {
      return undefined // missing, damaged or unknown: as if it had never been written
    }
  }

  /** Undefined when there is nobody to ask. */
  private async detect(): Promise<ServiceRegion | undefined> {
    try {
      return normalizeRegion(await (this.options.detect ?? askServers)())
    } catch (error) {
      return hasCode(error, "NOT_CONFIGURED") ? undefined : "github"
    }
  }
}

/** Opens the region that is kept in the user data folder. */
export function createRegionStore(userData: string, ipc: Ipc, mayDetect: () => Promise<boolean>) {
  return new RegionStore({
    file: new StateFile(join(userData, "appConfig", "network-source.json")),
    mayDetect,
    announce: region => ipc.broadcast(channels.regionChanged, region),
  })
}
