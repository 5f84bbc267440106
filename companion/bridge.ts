/*
 * Turns the desktop bridge into typed helpers: one sends a notice, one asks and returns a promise
 * of the answer, one subscribes to an event. Each takes its name and argument types from a shared
 * channel definition. The two exported groups are undefined where there is no bridge, so callers
 * have to test for them before use.
 */
import type {EventChannel, NoticeChannel, RequestChannel} from "../packages/core"
import type {CompanionAgenda} from "../packages/core/channels/companion"
import * as pet from "../packages/core/channels/pet"
import type {DesktopBridge} from "../shell"

declare global {
  var desktopBridge: DesktopBridge | undefined
}

/** Missing where another page shows the pet as a preview. */
const bridge = globalThis.desktopBridge

/**
 * The bridge is asserted, not tested, here: the groups that call these helpers are built only when
 * it exists.
 */
const tell = <Args extends unknown[]>(channel: NoticeChannel<Args>, ...args: Args) =>
  bridge!.send(channel.name, ...args)
const ask = <Args extends unknown[], Result>(channel: RequestChannel<Args, Result>, ...args: Args) =>
  bridge!.invoke(channel.name, ...args) as Promise<Result>
/**
 * The event object that comes first is dropped, so listeners get just the channel's own values.
 */
const hear = <Args extends unknown[]>(channel: EventChannel<Args>, listener: (...args: Args) => void) =>
  void bridge!.on(channel.name, (_: unknown, ...args: never[]) => listener(...(args as unknown as Args)))

/** The pet follows the pointer. */
export const companionDrag = bridge && {
  start: (x: number, y: number) => tell(pet.drag, "start", x, y),
  move: () => tell(pet.drag, "move"),
  stop: () => tell(pet.drag, "stop"),
}

/** What the pet's buttons and its menu do. */
export const companionTools = bridge && {
  showAgenda: (isVisible: boolean) => ask(pet.showAgenda, isVisible),
  toggle: (kind: pet.PanelKind) => ask(pet.togglePanel, kind),
  showMainWindow: () => tell(pet.showMainWindow),
  dismiss: () => tell(pet.dismiss),
  quit: () => tell(pet.quit),
  tellOutline: (areas: pet.OutlineArea[], side: pet.AgendaSide) => tell(pet.outline, areas, side),
  onPanelSelection: (listener: (kind: pet.PanelKind | null) => void) => hear(pet.panelSelected, listener),
  onPose: (listener: (pose: pet.PetPose, replay: boolean) => void) => hear(pet.pose, listener),
  onAgenda: (listener: (agenda: CompanionAgenda) => void) => hear(pet.agenda, listener),
  onAgendaSide: (listener: (side: pet.AgendaSide) => void) => hear(pet.agendaSide, listener),
}

/**
 * Without a bridge, a browser language such as "de-AT" is cut to "de".
 */
export const pageLanguage = bridge ? bridge.getParam("language") : navigator.language.slice(0, 2)
