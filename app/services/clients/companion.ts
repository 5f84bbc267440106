/*
 * Gives the window its calls to the companion, its panels and desktop notifications. Most members
 * are plain clients made from a channel. The subscriptions return a function that ends them, which
 * the caller has to keep and call.
 */
import type {EventChannel} from "../../../packages/core"
import * as companion from "../../../packages/core/channels/companion"
import {ask, getBridge, hear, requester, sender} from "../bridge"

const onPanelRequest = (channel: EventChannel<[string]>, callback: (panelName: string) => void) =>
  hear(getBridge(), channel, panelName => {
    // The channel's type is a promise of the compiler only; at run time a message without a panel
    // name as text is dropped.
    if (typeof panelName === "string") callback(panelName)
  })

/** The desktop companion, its panels and desktop notifications. */
export const desktopExperienceApi = {
  setCompanionVisible: requester(companion.setVisible),
  /** The callback gets the bridge event first. */
  onCompanionDismissed(callback: (event: unknown) => void) {
    // Kept for the way back, because a handle belongs to the bridge that gave it out. hear isn't
    // used here since it strips the event.
    const bridge = getBridge()
    const handle = bridge.on(companion.dismissed.name, callback)
    return () => bridge.off(companion.dismissed.name, handle)
  },
  companionActivity: requester(companion.activity),
  setCompanionAgenda: requester(companion.setAgenda),
  onCompanionQuickNote: (callback: (panelName: string) => void) =>
    onPanelRequest(companion.quickNoteRequested, callback),
  onCompanionAgenda: (callback: (panelName: string) => void) =>
    onPanelRequest(companion.agendaRequested, callback),
  /** While subscribed, this window offers new conversations to the companion. */
  onCompanionNewConversation(callback: (panelName: string) => void) {
    const offer = (offered: boolean) =>
      ask(getBridge(), companion.offerConversations, offered).catch(() => {})
    // Listens before it offers, so that no request can arrive unheard. A failed offer is
    // swallowed, as nobody awaits it.
    const stop = onPanelRequest(companion.conversationRequested, callback)
    void offer(true)
    return () => {
      stop()
      void offer(false)
    }
  },
  showCompanionConversation: requester(companion.showConversation),
  showCompanionQuickNote: requester(companion.showQuickNote),
  showCompanionAgenda: requester(companion.showAgenda),
  dragCompanionPanel: sender(companion.dragPanel),
  notificationsSupported: requester(companion.notificationsSupported),
  notify: requester(companion.notify),
}
