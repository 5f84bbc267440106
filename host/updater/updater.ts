/*
 * Takes an update from the question to the installation. A check stores the offer, a download
 * turns it into a verified installer, and installing verifies the file once more before the
 * application quits. The offer and the installer's path are the state shared between these steps;
 * an offer with another version or checksum clears the path. A record on the disk carries the
 * installer over a restart, but it is used only after a check, since it must match the offer. What
 * happens on the way is told through the callbacks in the options.
 */
import {mkdir, readdir, rm} from "node:fs/promises"
import {networkInterfaces} from "node:os"
import {basename, join} from "node:path"
import {rewriteInstallerUrl, serviceConfig, serviceUrl} from "../../config/folivant-services"
import {compareVersions, errorMessage, hasCode, isRecord, toError} from "../../packages/core"
import type {ServiceRegion} from "../../packages/core/channels/region"
import type {UpdateInfo, UpdaterStatus} from "../../packages/core/channels/updater"
import type {Desktop} from "../../shell"
import {logErrorEvent, logEvent, timeOperation} from "../logging"
import {networkFetch} from "../network"
import {StateFile} from "../state-file"
import {downloadInstaller} from "./download"
import {installerChecksum, installerName, verifyInstaller} from "./installer-file"
import {canInstall, startInstaller, startWindowsInstaller} from "./start-installer"
import {failure} from "./texts"
import {UpdateChoices, withoutMark} from "./update-choices"

const CHECK_TIME_LIMIT = 15_000
const FIRST_CHECK_AFTER = 10_000

/** A verified installer, remembered across restarts. */
interface PendingUpdate {
  version: string
  installer: string
  info: UpdateInfo
}

/**
 * Carries the error itself instead of a message, so the receiver can word it for the language of
 * each window.
 */
type Status = Omit<UpdaterStatus, "message"> & {error?: Error}

interface UpdaterOptions {
  /** Where installers and the updater's own files are kept. */
  folder: string
  app: {version: string; isPackaged: boolean}
  desktop: Pick<Desktop, "openPath" | "revealFile">
  region: {runInRegion<Result>(operation: (region: ServiceRegion) => Promise<Result>): Promise<Result>}
  usage: {count(operation: string): void; isEnabled(): Promise<boolean>}
  identity(): Promise<{installationId: string}>
  /** Tells every window. */
  announce(status: Status): void
  /** Tells of an update that nobody asked for: one window is enough. */
  offer(status: Status): void
  /**
   * Settles the documents of all windows, takes the last step and quits. When anything fails, the windows go on as
   * before.
   */
  quitAfter(lastStep: () => Promise<void>): Promise<void>
}

/**
 * Offline means that no network interface has an address besides internal ones such as loopback.
 */
const isOffline = () =>
  !Object.values(networkInterfaces()).some(addresses => addresses?.some(({internal}) => !internal))

/**
 * The file's address is left out: the same version and checksums from another address still count
 * as the same offer. A missing checksum becomes an empty part.
 */
const identityOf = ({version, sha512, sha256}: UpdateInfo) => [version, sha512, sha256].join(":")

/**
 * The version must be newer than the running one, so an update already installed isn't restored.
 * Comparing values is enough without the algorithm, as their lengths differ (128 and 64 digits).
 * An offer without a valid checksum throws, which restorePending treats as no match.
 */
const fits = (pending: PendingUpdate, offer: UpdateInfo, current: string) =>
  compareVersions(pending.version, current) > 0 &&
  pending.version === offer.version &&
  installerChecksum(pending.info).value === installerChecksum(offer).value

/** Looks for newer versions, downloads and checks their installers, and starts them when the user wants it. */
export class Updater {
  readonly choices: UpdateChoices
  private readonly pending: StateFile
  /**
   * Set by any successful check, also when there is nothing new; whether it can be downloaded
   * depends on its enabled field.
   */
  private offered?: UpdateInfo
  /** The installer of the offered version, once it was verified. */
  private installer?: string
  /**
   * Present only while a download is running.
   */
  private downloading?: Promise<string>

  constructor(private readonly options: UpdaterOptions) {
    this.choices = new UpdateChoices(options.folder)
    this.pending = new StateFile(join(options.folder, "pending-update.json"))
  }

  /** Another region has other offers. The installer stays on the disk for its offer to come back. */
  forgetOffer() {
    this.offered = this.installer = undefined
  }

  private announce(state: UpdaterStatus["state"], more: Partial<Status> = {}) {
    // Later fields win, so a download can give the info it started with even if the current offer
    // has changed.
    this.options.announce({state, ...(this.offered && {info: this.offered}), ...more})
  }

  /** Runs what a window has asked for; every window hears of a failure. */
  async request<Result>(operation: () => Promise<Result>): Promise<Result> {
    try {
      return await operation()
    } catch (error) {
      // A cancelled operation is no failure to announce; only the caller hears of it.
      if (hasCode(error, "CANCELLED")) throw error
      logErrorEvent("updater.operation.failed", error)
      this.announce("error", {error: toError(error)})
      throw error
    }
  }

  // ------------------------------------------------------------------------------ looking for updates

  check(): Promise<UpdateInfo> {
    return timeOperation("updater.manual.check", async () => {
      // Bypasses the method of this class, which would add the previous offer's info.
      this.options.announce({state: "checking"})
      const offered = await this.ask(false)
      this.announce(offered.enabled ? "available" : "not-available")
      return offered
    })
  }

  /** Installations are told apart only where their users joined the statistics. */
  private async installationId() {
    // Answers undefined both without consent and when the identity can't be had. JSON leaves such
    // a field out, so the service gets no id at all.
    const {usage, identity} = this.options
    if (!(await usage.isEnabled())) return undefined
    return identity().then(
      ({installationId}) => installationId,
      () => undefined,
    )
  }

  private ask(automatic: boolean): Promise<UpdateInfo> {
    const {region: guard, app, usage} = this.options
    return guard.runInRegion(async region => {
      const response = await networkFetch(serviceConfig.updateUrl || serviceUrl(region, "version/update"), {
        method: "POST",
        redirect: "follow",
        headers: {"content-type": "application/json"},
        signal: AbortSignal.timeout(CHECK_TIME_LIMIT),
        body: JSON.stringify({
          installation_id: await this.installationId(),
          version: app.version,
          platform: process.platform,
          arch: process.arch,
          automatic,
        }),
      }).catch(error => {
        // Covers a failed request and the time limit. Errors thrown while the arguments are built,
        // such as the address, arise before the request and keep their own codes.
        throw Object.assign(failure("unreachable"), {cause: error})
      })
      if (!response.ok) throw failure("httpFailed", response.status)
      const answer: unknown = await response.json().catch(() => undefined)
      const {code, msg, data} = isRecord(answer) ? answer : {}
      // With enabled false and no version, the running version stands in. With enabled true and no
      // version, or with no data at all, version stays undefined and the answer is refused below.
      const {enabled, version = enabled ? undefined : app.version} = isRecord(data) ? data : {enabled: true}
      // A text sent by the service goes before the general words.
      if (code !== 0 || typeof version !== "string" || !version)
        throw typeof msg === "string" && msg ? new Error(msg) : failure("invalidAnswer")
      const info = {...(data as unknown as UpdateInfo), version: withoutMark(version)}
      const offered = {...info, file: rewriteInstallerUrl(region, info.file!, info.version)}
      usage.count("update_check")
      if (offered.enabled) usage.count("update_available")
      logEvent("info", "updater.check.result", {
        stage: offered.version,
        status: offered.enabled ? "available" : "latest",
      })
      // Has to happen before the new offer is stored, as it compares with the old one. Checking
      // again with the same result keeps the installer.
      if (!this.offered || identityOf(offered) !== identityOf(this.offered)) this.installer = undefined
      this.offered = offered
      return offered
    })
  }

  scheduleAutomaticCheck() {
    // The timer alone doesn't keep the process running.
    setTimeout(() => void this.checkAutomatically(), FIRST_CHECK_AFTER).unref()
  }

  /** Tells of a new version that the user doesn't know of yet. */
  async checkAutomatically() {
    if (!(await this.choices.looksForUpdates())) return
    try {
      const info = await timeOperation("updater.automatic.check", () => this.ask(true))
      // The choice is read again because the user may have switched checks off while the request
      // was under way.
      const isWanted =
        info.enabled &&
        (await this.choices.looksForUpdates()) &&
        !(await this.choices.isSkipped(info.version))
      if (isWanted) this.options.offer({state: "available", info, automatic: true})
    } catch (error) {
      if (hasCode(error, "NOT_CONFIGURED")) return
      // The user was just choosing other servers.
      if (hasCode(error, "OVERTAKEN")) return this.scheduleAutomaticCheck()
      logErrorEvent("updater.automatic.failed", error)
      console.error("[updater] automatic update skipped:", errorMessage(error))
      // Without a network a failed check is to be expected, so it is only logged.
      if (!isOffline()) this.options.announce({state: "error", automatic: true, error: toError(error)})
    }
  }

  async skipVersion(version: unknown) {
    // The value comes from a window and may be of any type. Without an offer no string matches, so
    // it is refused.
    if (typeof version !== "string" || version !== this.offered?.version) throw failure("invalidVersion")
    await this.choices.skip(version)
  }

  // ------------------------------------------------------------------------------ downloading

  /** Answers where the offered installer lies. All who ask meanwhile share one download. */
  download(): Promise<string> {
    return this.options.region.runInRegion(() => {
      // Nothing is awaited between looking and storing, so two callers can't both start. The field
      // is cleared after a failure too; otherwise later attempts would get the same rejected
      // promise.
      this.downloading ??= this.obtainInstaller().finally(() => (this.downloading = undefined))
      return this.downloading
    })
  }

  private async obtainInstaller(): Promise<string> {
    // An installer from this session is also found through its record on the disk, and so is
    // verified again before it is reused.
    if (this.offered?.enabled && (await this.restorePending(this.offered))) return this.installer!
    return timeOperation("updater.download", () => this.downloadOffered())
  }

  private async downloadOffered(): Promise<string> {
    const {folder, usage} = this.options
    // Held for the whole download, because a check or a change of region may replace the field
    // meanwhile.
    const {offered: info} = this
    if (!info?.enabled) throw failure("noUpdate")
    if (!/^https?:\/\//i.test(info.file ?? "")) throw failure("invalidAddress")
    // Called only for its error, so that a useless offer fails before a folder is made or anything
    // is fetched.
    installerChecksum(info)
    const installer = join(folder, installerName(info))
    await mkdir(folder, {recursive: true})
    await downloadInstaller(info, installer, progress =>
      this.announce("downloading", {info, ...(progress !== undefined && {progress})}),
    )
    this.installer = installer
    // Written once the file is in place and verified, and before older installers go, so the
    // record never names a file still being downloaded.
    await this.pending.write({version: info.version, installer, info} satisfies PendingUpdate)
    await this.removeOldInstallers(installer)
    usage.count("update_download")
    this.announce("downloaded", {info, progress: 100})
    return installer
  }

  /** Goes on with an installer that was downloaded earlier, if it is still the one that is offered. */
  private async restorePending(offer: UpdateInfo): Promise<boolean> {
    try {
      const pending = (await this.pending.read()) as PendingUpdate
      if (!fits(pending, offer, this.options.app.version))
        throw new Error("This installer is not offered any more")
      await verifyInstaller(pending.installer, pending.info)
      this.installer = pending.installer
      this.announce("downloaded", {progress: 100})
      return true
    } catch {
      // Every failure ends alike, be it no record, another offer or a damaged file: record and
      // installers are removed and the caller downloads anew.
      await rm(this.pending.path, {force: true})
      await this.removeOldInstallers()
      return false
    }
  }

  private async removeOldInstallers(kept?: string) {
    const {folder} = this.options
    const names = await readdir(folder).catch(() => [])
    // Names ending in .json are the updater's records and stay. Without a kept path everything
    // else goes, including a partial download.
    const old = names.filter(name => !name.endsWith(".json") && name !== (kept && basename(kept)))
    await Promise.all(old.map(name => rm(join(folder, name), {force: true}).catch(() => {})))
  }

  // ------------------------------------------------------------------------------ installing

  private async verifiedInstaller() {
    const {installer, offered} = this
    if (!installer) throw failure("downloadFirst")
    if (!offered) throw failure("outdated")
    // The file has lain on the disk since the download, so its size and checksum are compared anew
    // with the current offer.
    await verifyInstaller(installer, offered)
    return installer
  }

  async install() {
    const {app, desktop, usage, quitAfter} = this.options
    if (!this.installer) throw failure("downloadFirst")
    if (!app.isPackaged) throw failure("development")
    const installer = await this.verifiedInstaller()
    // The installer stays remembered here, since the user has only been shown the file.
    if (!canInstall()) return desktop.revealFile(installer)
    // The step runs only after the documents are settled. If that or the step fails, the path is
    // kept and installing can be tried again.
    await quitAfter(async () => {
      usage.count("update_install")
      this.announce("installing")
      await startInstaller(installer, desktop)
      // Cleared after a successful start, so that installAtQuit doesn't start the same installer a
      // second time.
      this.installer = undefined
    })
  }

  /** On Windows, a downloaded update is installed when the application ends anyway. */
  async installAtQuit() {
    if (process.platform !== "win32" || !this.installer || !this.options.app.isPackaged) return
    try {
      startWindowsInstaller(await this.verifiedInstaller())
    } catch (error) {
      // The application is ending, so a failure is logged and must not hold that up.
      console.error("[updater] failed to launch silent installer", error)
    }
  }
}
