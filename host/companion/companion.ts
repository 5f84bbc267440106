import {join} from "node:path"
import {isMissing, isRecord} from "../../packages/core"
import type {CompanionActivity, DragPhase, Edges} from "../../packages/core/channels/companion"
import * as channels from "../../packages/core/channels/companion"
import * as pet from "../../packages/core/channels/pet"
import type {Rectangle, Shell, ShellWindow} from "../../shell"
import type {AiActivity} from "../ai"
import type {Ipc} from "../ipc"
import {logEvent} from "../logging"
import {StateFile} from "../state-file"
import {type ApplicationWindows, openExternal} from "../window"
import {Agendas} from "./agendas"
import {PetPanel} from "./panel"
import {
  agendaSide,
  defaultPlace,
  type Point,
  panelBoundsBesidePet,
  petBounds,
  petSize,
  petWindowBounds,
  pullInside,
  type Side,
  stretchPanel,
} from "./pet-place"
import {choosePose} from "./poses"
import {failure} from "./texts"

const POSE_REFRESH = 750
const PASSING_POSE = 3500
const FOCUS_IDLE_SECONDS = 45
const SAVE_AFTER = 200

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
  private readonly placeFile: StateFile
  private window?: ShellWindow
  private opening?: Promise<void>
  private isReady = false
  private place: Point = {x: 0, y: 0}
  private side?: Side
  private drag?: {offset: Point; start: Point; move?: Promise<void>}
  private panelDrag?: {offset: Point; edges: Edges; from: Rectangle}
  private sentPose?: pet.PetPose
  private passing?: {pose: pet.PetPose; until: number}
  private timer?: NodeJS.Timeout
  private saving?: NodeJS.Timeout
  /** Windows that want the pet, … */
  private readonly clients = new Set<ShellWindow>()
  /** … that can open a conversation, … */
  private readonly conversations = new Set<ShellWindow>()
  /** … and in which an assistant is at work. */
  private readonly thinking = new Set<ShellWindow>()
  private readonly watched = new WeakSet<ShellWindow>()
  private readonly agendas = new Agendas()

  constructor(private readonly options: CompanionOptions) {
    const {app} = options.shell
    this.placeFile = new StateFile(join(app.folders.userData, "appConfig", "desktop-companion-position.json"))
    options.activity.onChange(() => void this.refreshPose())
    options.shell.desktop.onDisplaysChanged(() => void this.pullBack())
    this.panel = new PetPanel({
      ipc: options.ipc,
      place: async size =>
        this.window && panelBoundsBesidePet(this.place, await this.workArea(this.place), size),
      settle: options.settle,
      providers: kind => [...(kind === "conversation" ? this.conversations : this.clients)],
      openLink: address => openExternal(options.shell.desktop, address),
      selected: kind => this.tellPet(pet.panelSelected, kind),
      moved: by => void this.followPanel(by),
    })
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

  private async workArea(point: Point): Promise<Rectangle> {
    return (await this.options.shell.desktop.displayMatching(petBounds(point))).workArea
  }

  // ------------------------------------------------------------------------------ coming and going

  async setVisible(client: ShellWindow, isVisible: unknown) {
    if (isVisible === true) await this.show(client)
    else if (isVisible === false) await this.hide(client)
  }

  private async show(client: ShellWindow) {
    // Elsewhere no window can go without a frame, or be moved by what it shows.
    if (process.platform !== "linux") throw failure("linuxOnly")
    if (!process.env.DISPLAY) throw failure("noScreen")
    this.watch(client)
    this.clients.add(client)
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
    this.place = await this.startPlace(client)
    const window = shell.windows.create({
      title: "Folivant",
      bounds: petWindowBounds(this.place),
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
    if (window.isDestroyed || !this.clients.size) return window.destroy()
    this.isReady = true
    this.tellPet(pet.agenda, this.agendas.shown)
    await this.refreshPose()
    this.timer = setInterval(() => void this.refreshPose(), POSE_REFRESH)
    window.showInactive()
  }

  private async startPlace(client: ShellWindow): Promise<Point> {
    const saved = await this.readPlace()
    if (saved) return pullInside(saved, await this.workArea(saved))
    return defaultPlace((await this.options.shell.desktop.displayMatching(client.bounds)).workArea)
  }

  private forgetPet(window: ShellWindow) {
    if (this.window !== window) return
    clearInterval(this.timer)
    this.window = this.sentPose = this.drag = this.side = this.passing = undefined
    this.isReady = false
    this.panel.close().catch(error => console.warn("The pet's panel stays open", error))
  }

  private async hide(client: ShellWindow) {
    this.clients.delete(client)
    this.agendas.forget(client.id)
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
    const isFocused =
      [...this.clients].some(client => client.isFocused) &&
      (await this.options.shell.desktop.idleTime()) < FOCUS_IDLE_SECONDS
    const pose = choosePose({
      passing: this.passing?.pose,
      isThinking: this.thinking.size > 0 || this.options.activity.isBusy,
      isFocused,
      hour: new Date().getHours(),
    })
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
      this.passing = {pose: activity, until: Date.now() + PASSING_POSE}
      return this.refreshPose(true)
    }
    await this.refreshPose()
  }

  setAgenda(window: ShellWindow, agenda: unknown) {
    if (!this.clients.has(window)) return
    this.agendas.set(window.id, agenda)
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

  // ------------------------------------------------------------------------------ place

  private async readPlace(): Promise<Point | undefined> {
    try {
      const value = await this.placeFile.read()
      if (isRecord(value) && Number.isSafeInteger(value.x) && Number.isSafeInteger(value.y))
        return {x: value.x as number, y: value.y as number}
    } catch (error) {
      if (!isMissing(error) && !(error instanceof SyntaxError))
        logEvent("warn", "Could not read desktop companion position")
    }
  }

  private savePlace() {
    this.placeFile
      .write(this.place)
      .catch(() => logEvent("warn", "Could not save desktop companion position"))
  }

  private moveTo(place: Point) {
    this.place = place
    this.window?.setBounds(petWindowBounds(place, this.side))
  }

  /** The pet stays on the screen. */
  private async pullBack() {
    if (!this.window || this.drag) return
    this.moveTo(pullInside(this.place, await this.workArea(this.place)))
    await this.panel.placeAgain()
  }

  /** An outline may be on its way from before the list of tasks came or went. */
  cutPet(areas: pet.OutlineArea[], side: pet.AgendaSide) {
    if (side === (this.side ?? "")) this.window?.setOutline(areas)
  }

  /** The list of tasks beside the pet, in the same window. */
  async showAgenda(isVisible: unknown) {
    if (typeof isVisible !== "boolean" || isVisible === Boolean(this.side)) return
    if (isVisible) this.panel.hide()
    const before = this.side
    this.side = isVisible ? agendaSide(this.place, await this.workArea(this.place)) : undefined
    if (this.side === "left" || before === "left") await this.window?.holdPicture()
    this.tellPet(pet.agendaSide, this.side ?? "")
    this.moveTo(this.place)
    await this.panel.placeAgain()
  }

  async togglePanel(kind: pet.PanelKind) {
    const isFilled = await this.panel.toggle(kind)
    if (isFilled) await this.showAgenda(false)
    return isFilled
  }

  async dragPet(phase: DragPhase, x = 0, y = 0) {
    const isOnPet = x >= 0 && y >= 0 && x <= this.window!.bounds.width && y <= petSize.height
    if (phase === "start" && isOnPet) {
      const inside = this.side === "left" ? x - (this.window!.bounds.width - petSize.width) : x
      this.drag = {offset: {x: inside, y}, start: this.place}
    } else if (phase === "move" && this.drag) {
      this.drag.move = this.followPointer(this.drag.offset)
      await this.drag.move
    } else if (phase === "stop" && this.drag) {
      const {start, move} = this.drag
      this.drag = undefined
      // The last move may still wait for the pointer's position: the pet is pulled back from where it ends.
      await move
      if (this.place.x === start.x && this.place.y === start.y) return
      await this.pullBack()
      this.savePlace()
    }
  }

  private async followPointer(offset: Point) {
    const pointer = await this.options.shell.desktop.pointerPosition()
    const next = {x: Math.round(pointer.x - offset.x), y: Math.round(pointer.y - offset.y)}
    if (next.x === this.place.x && next.y === this.place.y) return
    this.moveTo(next)
    await this.panel.placeAgain()
  }

  async dragPanel(owner: ShellWindow, phase: DragPhase, x = 0, y = 0, edges: Edges = {x: 0, y: 0}) {
    const panel = this.panel.current
    if (!panel) return
    const {width, height} = panel.bounds
    if (phase === "start" && x >= 0 && y >= 0 && x <= width && y <= height)
      this.panelDrag = {offset: {x, y}, edges, from: panel.bounds}
    else if (phase === "stop") this.panelDrag = undefined
    else if (phase === "move" && this.panelDrag && !owner.isDestroyed) {
      const {offset, edges, from} = this.panelDrag
      const pointer = await this.options.shell.desktop.pointerPosition()
      const {bounds} = panel
      const next = {x: Math.round(pointer.x - offset.x), y: Math.round(pointer.y - offset.y)}
      if (edges.x || edges.y)
        return this.panel.moveTo(stretchPanel(from, edges, {x: next.x - from.x, y: next.y - from.y}))
      const by = {x: next.x - bounds.x, y: next.y - bounds.y}
      if (!by.x && !by.y) return
      this.panel.moveTo({...bounds, ...next})
      await this.followPanel(by)
    }
  }

  /** The pet goes where its panel goes. */
  private async followPanel(by: Point) {
    if (!this.window) return
    const moved = {x: this.place.x + by.x, y: this.place.y + by.y}
    this.moveTo(pullInside(moved, await this.workArea(moved)))
    clearTimeout(this.saving)
    this.saving = setTimeout(() => this.savePlace(), SAVE_AFTER)
  }
}
