/** The desktop companion, its panels and desktop notifications. */
import {event, notice, request} from "../channel"

export type CompanionActivity = "thinking-start" | "thinking-end" | "happy" | "reminder"

export interface AgendaItem {
  title: string
  done: boolean
}

export type CompanionAgenda =
  | {state: "ready"; todos: AgendaItem[]; reminders: AgendaItem[]}
  | {state: "locked" | "unavailable"; todos?: AgendaItem[]; reminders?: AgendaItem[]}

export interface DesktopNotice {
  /** Shown once in 24 hours for the same key; 1 to 120 characters. */
  key: string
  /** At most 100 characters. */
  title: string
  /** At most 500 characters. */
  body: string
}

export type DragPhase = "start" | "move" | "stop"

/** Which edges of a window follow the pointer: -1 is the left or upper one, 1 the right or lower one, 0 none. */
export interface Edges {
  x: -1 | 0 | 1
  y: -1 | 0 | 1
}

export const setVisible = request<[visible: boolean], void>("companion/setVisible")
export const activity = request<[activity: CompanionActivity], void>("companion/activity")
export const setAgenda = request<[agenda: CompanionAgenda], void>("companion/setAgenda")
/** Whether this window can open a new conversation. */
export const offerConversations = request<[offered: boolean], void>("companion/offerConversations")
// Each shows the requested panel by its frame name and answers whether it is shown.
export const showConversation = request<[panelName: string], boolean>("companion/showConversation")
export const showQuickNote = request<[panelName: string], boolean>("companion/showQuickNote")
export const showAgenda = request<[panelName: string], boolean>("companion/showAgenda")
/** Without edges the panel moves as a whole. */
export const dragPanel =
  notice<[phase: DragPhase, x?: number, y?: number, edges?: Edges]>("companion/dragPanel")
export const notificationsSupported = request<[], boolean>("companion/notificationsSupported")
/** Answers whether the notice is shown or was shown before. */
export const notify = request<[notice: DesktopNotice], boolean>("companion/notify")

export const dismissed = event<[]>("companion/dismissed")
export const quickNoteRequested = event<[panelName: string]>("companion/quickNoteRequested")
export const agendaRequested = event<[panelName: string]>("companion/agendaRequested")
export const conversationRequested = event<[panelName: string]>("companion/conversationRequested")
