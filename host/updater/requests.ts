/*
 * Connects the updater to the windows. Requests from a window go through the updater and return as
 * that window's answer, while progress and failures travel separately as status messages to the
 * main windows. An error stays an error object until it is sent, and only then becomes text in the
 * language of the window that gets it. The updater is returned because automatic checks and the
 * installation at quitting aren't started here.
 */
import {arch, platform, release, type} from "node:os"
import {join} from "node:path"
import {failureWords} from "../../packages/core"
import * as channels from "../../packages/core/channels/updater"
import type {Shell, ShellWindow} from "../../shell"
import type {DocumentProtocol} from "../documents"
import type {Ipc} from "../ipc"
import {answerWindows, LocalizedError} from "../localized-error"
import type {RegionStore} from "../region"
import {deviceIdentity, type UsageStatistics} from "../telemetry"
import type {ApplicationWindows} from "../window"
import {Updater} from "./updater"
import {WindowHandshake} from "./window-handshake"

interface UpdaterIpcOptions {
  shell: Pick<Shell, "app" | "desktop" | "dialogs">
  ipc: Ipc
  windows: ApplicationWindows
  protocol: DocumentProtocol
  networkRegion: RegionStore
  usage: UsageStatistics
  build: channels.BuildInfo
}

/** Tells windows which version this is, and lets them look for a newer one and install it. */
export function registerUpdaterIpc(options: UpdaterIpcOptions) {
  const {shell, ipc, windows, protocol, networkRegion, usage, build} = options
  const {app, desktop, dialogs} = shell
  const handshake = new WindowHandshake(ipc)
  const languageOf = (window: ShellWindow) => dialogs.looks.of(window).language

  type Status = Parameters<ConstructorParameters<typeof Updater>[0]["announce"]>[0]
  // Two main windows may differ in language, so one error can be worded twice. Errors without
  // texts of their own fall back to the general failure words.
  const wordsFor = (window: ShellWindow, error: Error) => {
    const language = languageOf(window)
    return error instanceof LocalizedError ? error.words[language] : failureWords(error, language)
  }
  // The error object itself is held back and only its words are sent. Without an error, no message
  // field is added.
  const tell = (window: ShellWindow, {error, ...status}: Status) =>
    ipc.send(window, channels.status, {...status, ...(error && {message: wordsFor(window, error)})})

  const updater = new Updater({
    folder: join(app.folders.userData, "updates"),
    app,
    desktop,
    region: networkRegion,
    usage,
    identity: () => deviceIdentity(),
    announce(status) {
      for (const window of windows.mainWindows()) tell(window, status)
    },
    offer(status) {
      const open = windows.mainWindows()
      // Prefers the focused window, else takes the first. With no main window open the offer is
      // dropped, as nothing stores it for later.
      const window = open.find(({isFocused}) => isFocused) ?? open[0]
      if (window) tell(window, status)
    },
    quitAfter: lastStep =>
      protocol.quitAfter("update", async () => {
        // The step is returned, not run, once the handshake is through. If the handshake fails,
        // the step is never handed over, so no installer starts.
        await handshake.run(windows.mainWindows())
        return lastStep
      }),
  })
  // After this, a download is refused until a new check has brought an offer.
  networkRegion.onBeforeRegionChange(() => updater.forgetOffer())

  const answer = answerWindows(dialogs.looks)
  // The updater announces a failure to the main windows and throws it again, so the asking
  // window's answer fails too.
  const request = <Result>(window: ShellWindow, operation: () => Promise<Result>) =>
    answer(window, () => updater.request(operation))

  ipc.serve(channels, {
    check: window => request(window, () => updater.check()),
    download: window => request(window, () => updater.download()),
    install: window => request(window, () => updater.install()),
    // Goes around updater.request, so a refused version is no status for the other windows.
    ignoreVersion: (window, version) => answer(window, () => updater.skipVersion(version)),
    windowReady: (window, id, error) => handshake.report(window, id, error),
    getVersion: () => build.version,
    getAuto: () => updater.choices.looksForUpdates(),
    setAuto: (_, isAutomatic) => updater.choices.setLooksForUpdates(Boolean(isAutomatic)),
    getSystemInfo: () => ({
      version: build.version,
      buildInfo: build,
      platform: platform(),
      osType: type(),
      osRelease: release(),
      arch: arch(),
    }),
  })
  return updater
}
