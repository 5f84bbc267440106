import {isRecord} from "../../packages/core"
import type {AgendaItem, CompanionAgenda} from "../../packages/core/channels/companion"

const readItems = (value: unknown): AgendaItem[] =>
  (Array.isArray(value) ? value : [])
    .filter(item => isRecord(item) && typeof item.title === "string" && typeof item.done === "boolean")
    .map(({title, done}) => ({title, done}))

/** Today's tasks as the windows tell them, each for itself. */
export class Agendas {
  private readonly byWindow = new Map<number, CompanionAgenda>()

  /** What isn't an agenda is ignored. */
  set(windowId: number, value: unknown) {
    const {state, todos, reminders} = isRecord(value) ? value : {}
    if (state === "ready")
      this.byWindow.set(windowId, {state, todos: readItems(todos), reminders: readItems(reminders)})
    else if (state === "locked" || state === "unavailable") this.byWindow.set(windowId, {state})
  }

  forget(windowId: number) {
    this.byWindow.delete(windowId)
  }

  clear() {
    this.byWindow.clear()
  }

  /** What the pet shows: a lock counts before any list, and the newest window's list before others. */
  get shown(): CompanionAgenda {
    const all = [...this.byWindow.values()]
    const isReady = ({state}: CompanionAgenda) => state === "ready"
    return all.find(({state}) => state === "locked") ?? all.findLast(isReady) ?? {state: "unavailable"}
  }
}
