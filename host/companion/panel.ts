import {randomUUID} from "node:crypto"
import * as companion from "../../packages/core/channels/companion"
import type {PanelKind} from "../../packages/core/channels/pet"
import type {OpenRequest, Rectangle, ShellWindow, WindowOptions} from "../../shell"
import type {Ipc} from "../ipc"
import {smallestPanel} from "./pet-place"

const size = {width: 344, height: 560}

const requestedEvents = {
  conversation: companion.conversationRequested,
  "quick-note": companion.quickNoteRequested,
  agenda: companion.agendaRequested,
} as const

interface PanelRequest {
  owner: ShellWindow
  /** The name under which the owner's page opens the window. */
  name: string
  kind: PanelKind
}

interface PanelOptions {
  ipc: Ipc
  /** Where a panel of a size belongs now; nothing while there is no pet. */
  place(size: {width: number; height: number}): Promise<Rectangle | undefined>
  /** Hands over what is typed in the panel, which is a part of its owner's page. */
  settle(owner: ShellWindow): Promise<void>
  /** Windows that can fill a panel of the kind. */
  providers(kind: PanelKind): ShellWindow[]
  selected(kind: PanelKind | null): void
  /** A link to somewhere outside. */
  openLink(address: string): void
  /** The user has moved the panel by itself. */
  moved(by: {x: number; y: number}): void
}

/** The one panel beside the pet: a window that belongs to an application window and shows views of plugins. */
export class PetPanel {
  private request?: PanelRequest
  private window?: ShellWindow
  private owner?: ShellWindow
  private kind?: PanelKind
  /** Where the panel was put last, by whomever. */
  private bounds?: Rectangle
  /** Where a panel that is on its way will open. */
  private openingBounds?: Rectangle

  constructor(private readonly options: PanelOptions) {}

  get isVisible() {
    return Boolean(this.window && !this.window.isDestroyed && this.kind)
  }

  readonly isOwnedBy = (window: ShellWindow) => window === this.owner

  get current() {
    return this.isVisible ? this.window : undefined
  }

  /** Shows the panel, or hides it if it shows already. Answers false when no window can fill it. */
  async toggle(kind: PanelKind): Promise<boolean> {
    if (this.isVisible && this.kind === kind) {
      this.request = undefined
      this.hide()
      return true
    }
    if (this.request?.kind === kind) {
      this.request = undefined
      return true
    }
    const providers = this.options.providers(kind).filter(window => !window.isDestroyed)
    const owner =
      providers.find(window => window === this.owner) ??
      providers.find(({isFocused}) => isFocused) ??
      providers[0]
    if (!owner) return false
    if (this.owner && this.owner !== owner) await this.close()
    this.openingBounds = await this.options.place(size)
    this.request = {owner, kind, name: `folivant-companion-${randomUUID()}`}
    this.options.ipc.send(owner, requestedEvents[kind], this.request.name)
    return true
  }

  /** Lets the owner's page open the window that was asked for, and no other. */
  windowOptions(opener: ShellWindow, {url, frameName}: OpenRequest): WindowOptions | undefined {
    const {request, window} = this
    const isAsked =
      request?.owner === opener && request.name === frameName && (url === "about:blank" || url === "")
    if (!isAsked || !this.openingBounds || (window && !window.isDestroyed)) return undefined
    return {
      title: "Folivant",
      bounds: this.openingBounds,
      minimumSize: smallestPanel,
      frame: "none",
      alwaysOnTop: true,
      skipTaskbar: true,
      visible: false,
    }
  }

  /** The window is there. */
  adopt(owner: ShellWindow, window: ShellWindow) {
    this.owner = owner
    this.window = window
    this.bounds = window.bounds
    const control = process.platform === "darwin" ? {meta: true} : {control: true}
    window.setShortcuts([{shortcut: {key: "w", ...control}, run: () => void this.close()}])
    window.onMoved(() => this.follow())
    window.onExternalLink(address => this.options.openLink(address))
    window.onClosed(() => {
      if (this.window !== window) return
      this.window = this.owner = this.kind = this.bounds = undefined
      this.options.selected(null)
    })
  }

  private follow() {
    const {window, bounds} = this
    if (!window || !bounds) return
    const now = window.bounds
    this.bounds = now
    const by = {x: now.x - bounds.x, y: now.y - bounds.y}
    const isMove = now.width === bounds.width && now.height === bounds.height && (by.x || by.y)
    if (isMove && this.isVisible) this.options.moved(by)
  }

  /** The owner has a view ready: the window appears, if it is still wanted. */
  show(owner: ShellWindow, kind: PanelKind, name: string): boolean {
    const {request, window} = this
    const isWanted = request?.owner === owner && request.kind === kind && request.name === name
    if (!isWanted || this.owner !== owner || !window || window.isDestroyed) return false
    this.request = undefined
    if (this.kind) window.focus()
    else window.show()
    this.kind = kind
    this.options.selected(kind)
    return true
  }

  hide() {
    if (!this.isVisible) return
    this.kind = undefined
    this.window!.hide()
    this.options.selected(null)
  }

  /** Puts the panel beside the pet again. */
  async placeAgain() {
    const {window} = this
    if (!window || window.isDestroyed) return
    const bounds = await this.options.place(window.bounds)
    if (bounds) this.moveTo(bounds)
  }

  moveTo(bounds: Rectangle) {
    const {window} = this
    if (!window || window.isDestroyed) return
    this.bounds = bounds
    window.setBounds(bounds)
  }

  /** What was typed in it is handed over first. Rejects, and stays, when that fails. */
  async close(owner = this.owner) {
    if (this.request?.owner === owner) this.request = undefined
    const {window} = this
    if (!owner || owner !== this.owner || !window || window.isDestroyed) return
    if (!owner.isDestroyed) await this.options.settle(owner)
    window.destroy()
  }

  /** The owner's page is gone, and with it all that the panel showed. */
  drop(owner: ShellWindow) {
    if (this.request?.owner === owner) this.request = undefined
    if (this.owner === owner && this.window && !this.window.isDestroyed) this.window.destroy()
  }

  /** A window no longer fills panels of a kind. */
  async withdraw(owner: ShellWindow, kind: PanelKind) {
    if (this.request?.owner === owner && this.request.kind === kind) this.request = undefined
    if (this.owner === owner && this.kind === kind) await this.close(owner)
  }
}
