/*
 * Keeps one pet window on the desktop for a set of client windows: it opens when a client asks and
 * none is there, and goes when the last client leaves. What the windows report is turned into a
 * pose or an agenda and sent to the pet's page. Position and dragging belong to PetMovement, the
 * window beside the pet to PetPanel. Both get at the pet's window through callbacks, so they
 * follow it when it is closed and opened again.
 */
import type {CompanionActivity} from "../../packages/core/channels/companion"
import * as channels from "../../packages/core/channels/companion"
import * as pet from "../../packages/core/channels/pet"
import type {Shell, ShellWindow} from "../../shell"
import type {AiActivity} from "../ai"
import type {Ipc} from "../ipc"
import {type ApplicationWindows, openExternal} from "../window"
import {Agendas} from "./agendas"
import {PetPanel} from "./panel"
import {PetMovement} from "./pet-movement"
import {choosePose} from "./poses"
import {failure} from "./texts"

const POSE_REFRESH = 750
const PASSING_POSE = 3500
const FOCUS_IDLE_SECONDS = 45

export interface CompanionOptions {
  shell: Pick<Shell, "app" | "desktop" | "windows" | "dialogs">
  ipc: Ipc
  windows: ApplicationWindows
  activity: AiActivity
  /** Takes over what is typed in a window, without asking anything. */
  settle(window: ShellWindow): Promise<void>
}

/**
 * The pet on the desktop. Windows ask for it and tell it what happens; it is there as long as one of them wants it.
 */
export class Companion {
  readonly panel: PetPanel
  readonly movement: PetMovement
  private window?: ShellWindow
  private opening?: Promise<void>
  private isReady = false
  /**
   * The pose sent last; refreshPose compares with it so that an unchanged pose isn't sent at each
   * tick.
   */
  private sentPose?: pet.PetPose
  private passing?: {pose: pet.PetPose; until: number}
  private timer?: NodeJS.Timeout
  /** Windows that want the pet, … */
  private readonly clients = new Set<ShellWindow>()
  /** … that can open a conversation, … */
  private readonly conversations = new Set<ShellWindow>()
  /** … and in which an assistant is at work. */
  private readonly thinking = new Set<ShellWindow>()
  /**
   * Windows that already have their listeners. A window stays in here after it has left, so asking
   * again doesn't attach them twice.
   */
  private readonly watched = new WeakSet<ShellWindow>()
  private readonly agendas = new Agendas()

  constructor(private readonly options: CompanionOptions) {
    options.activity.onChange(() => void this.refreshPose())
    options.shell.desktop.onDisplaysChanged(() => void this.movement.pullBack())
    this.panel = new PetPanel({
      ipc: options.ipc,
      // Without a pet window this gives undefined, and the panel then refuses to let a window
      // open.
      place: async size => this.window && this.movement.besidePet(size),
      settle: options.settle,
      providers: kind => [...(kind === "conversation" ? this.conversations : this.clients)],
      openLink: address => openExternal(options.shell.desktop, address),
      selected: kind => this.tellPet(pet.panelSelected, kind),
      moved: by => void this.movement.followPanel(by),
    })
    this.movement = new PetMovement(options.shell, this.panel, () => this.window)
  }

  isPet(window: ShellWindow) {
    return window === this.window
  }

  private tellPet<Args extends unknown[]>(
    channel: Parameters<Ipc["send"]>[1] & {args?: Args},
    ...args: Args
  ) {
    if (this.window && !this.window.isDestroyed) this.options.ipc.send(this.window, channel, ...args)
  }

  // ------------------------------------------------------------------------------ coming and going

  async setVisible(client: ShellWindow, isVisible: unknown) {
    // The value comes from a page, so only the two booleans count; anything else changes nothing.
    if (isVisible === true) await this.show(client)
    else if (isVisible === false) await this.hide(client)
  }

  private async show(client: ShellWindow) {
    // Elsewhere no window can go without a frame, or be moved by what it shows.
    if (process.platform !== "linux") throw failure("linuxOnly")
    if (!process.env.DISPLAY) throw failure("noScreen")
    this.watch(client)
    this.clients.add(client)
    // Clients that ask while the window is opening share this promise, so two at once still get
    // one pet. It is cleared once settled, so a failed opening can be tried again.
    this.opening ??= this.open(client).finally(() => (this.opening = undefined))
    try {
      await this.opening
    } catch (error) {
      this.clients.delete(client)
      throw error
    }
  }

  private async open(client: ShellWindow) {
    if (this.window && !this.window.isDestroyed) return
    const {shell, ipc} = this.options
    const window = shell.windows.create({
      title: "Folivant",
      bounds: await this.movement.start(client),
      frame: "none",
      transparent: true,
      alwaysOnTop: true,
      skipTaskbar: true,
      focusable: false,
      visible: false,
      parameters: {language: shell.dialogs.looks.of(client).language},
    })
    this.window = window
    ipc.confine(window, "pet/")
    window.onClosed(() => this.forgetPet(window))
    // A dead picture would stay on top of everything.
    window.onPageGone(() => void this.dismiss())
    try {
      await window.loadPage("companion/index.html")
    } catch (error) {
      window.destroy()
      throw error
    }
    // The load takes time, and all clients may have left meanwhile. Since show adds the client
    // before it calls open, an empty set here means that nobody wants the pet any more.
    if (window.isDestroyed || !this.clients.size) return window.destroy()
    // This must come before refreshPose, which returns at once while it is false. Agenda and first
    // pose are sent while the window is still invisible.
    this.isReady = true
    this.tellPet(pet.agenda, this.agendas.shown)
    await this.refreshPose()
    // No event tells that the hour has changed, that the user has gone idle or that a passing pose
    // is over, so the pose is worked out again at an interval.
    this.timer = setInterval(() => void this.refreshPose(), POSE_REFRESH)
    window.showInactive()
  }

  private forgetPet(window: ShellWindow) {
    // A late closing event of an earlier window must not clear the state of the one that has
    // replaced it.
    if (this.window !== window) return
    clearInterval(this.timer)
    this.window = this.sentPose = this.passing = undefined
    this.movement.end()
    this.isReady = false
    this.panel.close().catch(error => console.warn("The pet's panel stays open", error))
  }

  private async hide(client: ShellWindow) {
    this.clients.delete(client)
    this.agendas.forget(client.id)
    // Other clients still want the pet: it stays, and only the agenda without this client's part
    // is sent.
    if (this.clients.size) return this.tellPet(pet.agenda, this.agendas.shown)
    await this.removePet()
  }

  /** What is written in the panel is handed over before the pet goes; when that fails, all stays. */
  private async removePet() {
    await this.panel.close()
    this.window?.destroy()
  }

  /** The user sends the pet away. */
  async dismiss() {
    // Closing the panel comes first because it can reject, and then clients and pet are left as
    // they were. The clients are told before the set is emptied, since the loop reads it.
    await this.panel.close()
    for (const client of this.clients) this.options.ipc.send(client, channels.dismissed)
    this.clients.clear()
    this.agendas.clear()
    this.window?.destroy()
  }

  showMainWindow() {
    const {windows} = this.options
    if (windows.hidden.restore()) return
    const clients = [...this.clients].filter(({isDestroyed}) => !isDestroyed)
    // The focused client is preferred, then the one that owns the panel, then the one that has
    // been in the set longest.
    const window =
      clients.find(({isFocused}) => isFocused) ?? clients.find(this.panel.isOwnedBy) ?? clients[0]
    if (window?.isMinimised) window.restore()
    window?.show()
  }

  /** Follows the page of a window that has to do with the pet: when it is gone, so is all that it told. */
  private watch(window: ShellWindow) {
    if (this.watched.has(window)) return
    this.watched.add(window)
    const leave = () => {
      this.thinking.delete(window)
      this.conversations.delete(window)
      this.panel.drop(window)
      void this.hide(window)
      void this.refreshPose()
    }
    window.onPageLeft(leave)
    window.onPageGone(leave)
    window.onClosed(leave)
  }

  // ------------------------------------------------------------------------------ poses and tasks

  private async refreshPose(replay = false) {
    if (!this.isReady || !this.window) return
    if (this.passing && Date.now() > this.passing.until) this.passing = undefined
    // The idle time is asked for only if a client has the focus. After 44 idle seconds the user
    // still counts as focused, after 45 no longer.
    const isFocused =
      [...this.clients].some(client => client.isFocused) &&
      (await this.options.shell.desktop.idleTime()) < FOCUS_IDLE_SECONDS
    const pose = choosePose({
      passing: this.passing?.pose,
      isThinking: this.thinking.size > 0 || this.options.activity.isBusy,
      isFocused,
      hour: new Date().getHours(),
    })
    // A replay sends the pose even if it is the same, so a second "happy" shortly after the first
    // still reaches the page.
    if (pose === this.sentPose && !replay) return
    this.sentPose = pose
    this.tellPet(pet.pose, pose, replay)
  }

  async noteActivity(window: ShellWindow, activity: CompanionActivity) {
    if (activity === "thinking-start") {
      this.watch(window)
      this.thinking.add(window)
    } else if (activity === "thinking-end") this.thinking.delete(window)
    else if ((activity === "happy" || activity === "reminder") && this.clients.has(window)) {
      // A new event replaces the one before and starts the time anew: "happy" at 0 ms and
      // "reminder" at 2000 ms leave the reminder until 5500 ms.
      this.passing = {pose: activity, until: Date.now() + PASSING_POSE}
      return this.refreshPose(true)
    }
    await this.refreshPose()
  }

  setAgenda(window: ShellWindow, agenda: unknown) {
    if (!this.clients.has(window)) return
    this.agendas.set(window.id, agenda)
    // Before the page is ready the agenda is only stored; open sends it after the load.
    if (this.isReady) this.tellPet(pet.agenda, this.agendas.shown)
  }

  async offerConversations(window: ShellWindow, isOffered: unknown) {
    if (isOffered === true) {
      this.watch(window)
      this.conversations.add(window)
    } else if (isOffered === false) {
      this.conversations.delete(window)
      await this.panel.withdraw(window, "conversation")
    }
  }

  // ------------------------------------------------------------------------------ panel and list of tasks

  /** An outline may be on its way from before the list of tasks came or went. */
  cutPet(areas: pet.OutlineArea[], side: pet.AgendaSide) {
    // The page calls no list "", while movement.side is undefined then. An outline made for
    // "right" is dropped once the list is gone.
    if (side === (this.movement.side ?? "")) this.window?.setOutline(areas)
  }

  /** The list of tasks beside the pet, in the same window. */
  async showAgenda(isVisible: unknown) {
    const {side: before} = this.movement
    if (typeof isVisible !== "boolean" || isVisible === Boolean(before)) return
    // Panel and list exclude each other: the panel makes way here, and togglePanel takes the list
    // away in turn.
    if (isVisible) this.panel.hide()
    const side = await this.movement.turn(isVisible)
    // Only a list on the left moves the window's left edge: a pet at x 1000 has its window at 756,
    // 412 wide. The page learns the side before settle changes the bounds.
    if (side === "left" || before === "left") await this.window?.holdPicture()
    this.tellPet(pet.agendaSide, side ?? "")
    await this.movement.settle()
  }

  async togglePanel(kind: pet.PanelKind) {
    const isFilled = await this.panel.toggle(kind)
    if (isFilled) await this.showAgenda(false)
    return isFilled
  }
}
