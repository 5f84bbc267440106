/*
 * Connects the account's sign-in to the windows. One session, fed by an encrypted file for the
 * sign-in and by the network region, stands behind all four IPC answers. Requests with an asking
 * window pass through `answer`, which knows the looks of the windows. Each change of the session
 * is broadcast to the windows, and the account's models get the same session and the same signal.
 * Leaving the region or quitting cancels what the session has under way.
 */
import {join} from "node:path"
import {serviceBase, serviceConfig, websiteUrl} from "../../config/folivant-services"
import * as account from "../../packages/core/channels/account"
import type {Shell, ShellWindow} from "../../shell"
import type {Ipc} from "../ipc"
import {answerWindows} from "../localized-error"
import type {RegionStore} from "../region"
import type {ApplicationWindows} from "../window"
import {AccountFile} from "./account-file"
import {AccountModels} from "./account-models"
import {AccountSession} from "./account-session"

interface AccountIpcOptions {
  shell: Pick<Shell, "app" | "desktop" | "dialogs" | "secrets">
  ipc: Ipc
  windows: ApplicationWindows
  networkRegion: RegionStore
}

/** Lets windows sign in to the maker's services, and answers what of the account's models plugins may use. */
export function registerAccountIpc({shell, ipc, windows, networkRegion}: AccountIpcOptions) {
  const {app, desktop, dialogs, secrets} = shell
  const file = new AccountFile(join(app.folders.userData, "account-china.enc"), secrets)
  const changed = () => ipc.broadcast(account.changed)
  const session = new AccountSession({
    apiBase: () => serviceBase("china"),
    websiteUrl,
    // Asked anew on each call, because the region can change while the program runs.
    isOffered: async () =>
      Boolean(serviceConfig.serviceBases.china) && (await networkRegion.getRegion()) === "china",
    read: () => file.read(),
    write: record => file.write(record),
    open: url => desktop.openAddress(url),
    changed,
  })
  networkRegion.onBeforeRegionChange(() => session.cancel())
  app.onQuitRequested(() => session.cancel())

  /** The user comes back from the browser to where they asked to sign in. */
  const comeBackTo = (asker: ShellWindow) => {
    const main = windows.mainWindows()
    // When the asker was closed meanwhile, the focused main window takes its place, or else the
    // first one. Without any main window there is nothing to raise.
    const window = asker.isDestroyed ? (main.find(({isFocused}) => isFocused) ?? main[0]) : asker
    if (!window) return
    windows.bringUp(window)
    if (window.isMinimised) window.restore()
    window.focus()
  }
  const languageOf = (window: ShellWindow) => dialogs.looks.of(window).language
  const answer = answerWindows(dialogs.looks)

  ipc.serve(account, {
    // Only an explicit `false` leaves the wallet out: missing options count as wanting it.
    status: (window, options) =>
      answer(window, () => session.status(languageOf(window), options?.includeWallet !== false)),
    login: window => answer(window, () => session.login(languageOf(window), () => comeBackTo(window))),
    logout: window => answer(window, () => session.logout()),
    cancel: () => session.cancel(),
  })
  return {accountModels: new AccountModels(session, changed)}
}
