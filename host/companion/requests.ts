/*
 * Connects two groups of channels to one Companion, one for application windows and one for the
 * pet's page. The guards forWindows and forPet compare the sending window before an operation
 * runs. Hooks on each application window let the panel decide about, and take over, the window
 * that a page opens for it.
 */
import * as channels from "../../packages/core/channels/companion"
import * as pet from "../../packages/core/channels/pet"
import type {ShellWindow} from "../../shell"
import {answerWindows} from "../localized-error"
import {Companion, type CompanionOptions} from "./companion"
import {Notices} from "./notices"

/** Lets application windows show the pet and tell it what happens, and answers the pet's own page. */
export function registerCompanionIpc(options: CompanionOptions) {
  const {shell, ipc, windows} = options
  const companion = new Companion(options)
  const {panel, movement} = companion
  const notices = new Notices(shell.desktop)

  windows.onEach(window => {
    // A panel comes about in steps: toggle sends a name to the owner, its page opens a window
    // under that name, windowOptions allows it, adopt takes it, and a show request with the same
    // name makes it visible.
    window.decideOpenWindow(request => panel.windowOptions(window, request))
    window.onChildWindow((child, {frameName}) => {
      if (frameName.startsWith("folivant-companion-")) panel.adopt(window, child)
    })
  })

  /** Runs what only application windows may ask for. */
  const forWindows = <Result>(window: ShellWindow, operation: () => Result, otherwise?: Result) =>
    windows.has(window) ? operation() : otherwise
  const answer = answerWindows(shell.dialogs.looks)

  ipc.serve(channels, {
    setVisible: (window, isVisible) =>
      answer(window, async () => forWindows(window, () => companion.setVisible(window, isVisible))),
    activity: (window, activity) => forWindows(window, () => companion.noteActivity(window, activity)),
    // No guard is needed here: setAgenda ignores windows that aren't clients, and a window becomes
    // one only through the guarded setVisible.
    setAgenda: (window, agenda) => companion.setAgenda(window, agenda),
    offerConversations: (window, isOffered) =>
      forWindows(window, () => companion.offerConversations(window, isOffered)),
    showConversation: (window, name) => panel.show(window, "conversation", name),
    showQuickNote: (window, name) => panel.show(window, "quick-note", name),
    showAgenda: (window, name) => panel.show(window, "agenda", name),
    dragPanel: (window, ...drag) => void movement.dragPanel(window, ...drag),
    notificationsSupported: () => shell.desktop.canNotify(),
    notify: (_, notice) => notices.notify(notice),
  })

  /** Runs what only the pet's page may ask for. */
  const forPet = (window: ShellWindow, operation: () => unknown) => {
    // The result is dropped, so the page gets no answer. togglePanel does its own check because
    // its page is told whether a window could fill the panel.
    if (companion.isPet(window)) void operation()
  }
  ipc.serve(pet, {
    outline: (window, areas, side) => forPet(window, () => companion.cutPet(areas, side)),
    drag: (window, phase, x, y) => forPet(window, () => movement.dragPet(phase, x, y)),
    showAgenda: (window, isVisible) => forPet(window, () => companion.showAgenda(isVisible)),
    togglePanel: async (window, kind) => companion.isPet(window) && companion.togglePanel(kind),
    showMainWindow: window => forPet(window, () => companion.showMainWindow()),
    dismiss: window => forPet(window, () => companion.dismiss()),
    quit: window => forPet(window, () => shell.app.quit()),
  })
}
