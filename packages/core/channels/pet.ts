/** What the pet's own page tells the host, and hears from it. */
import {event, notice, request} from "../channel"
import type {CompanionAgenda, DragPhase} from "./companion"

export type PanelKind = "conversation" | "quick-note" | "agenda"
export type PetPose = "idle" | "focused" | "sleepy" | "thinking" | "reminder" | "happy"

/** Left, top, width, height, in true pixels of the window. */
export type OutlineArea = [x: number, y: number, width: number, height: number]

/** Where today's tasks show beside the pet, if they do. */
export type AgendaSide = "left" | "right" | ""

/** What the page shows now; the rest of its window is not there. */
export const outline = notice<[areas: OutlineArea[], side: AgendaSide]>("pet/outline")
export const drag = notice<[phase: DragPhase, x?: number, y?: number]>("pet/drag")
export const showAgenda = request<[visible: boolean], void>("pet/showAgenda")
/** Shows a panel, or hides it when it shows already. False where no plugin fills it. */
export const togglePanel = request<[kind: PanelKind], boolean>("pet/togglePanel")
export const showMainWindow = notice<[]>("pet/showMainWindow")
/** The user doesn't want the pet any more. */
export const dismiss = notice<[]>("pet/dismiss")
export const quit = notice<[]>("pet/quit")

export const pose = event<[pose: PetPose, replay: boolean]>("pet/pose")
export const agenda = event<[agenda: CompanionAgenda]>("pet/agenda")
export const agendaSide = event<[side: AgendaSide]>("pet/agendaSide")
/** The panel that shows now, if any. */
export const panelSelected = event<[kind: PanelKind | null]>("pet/panelSelected")
