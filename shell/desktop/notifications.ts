/*
 * Shows notifications through one of two interchangeable places, the Linux notification service or
 * a browser page, and turns their events into those of a single notification. A place tells of
 * clicks and closings by number, for all notifications together. notify() waits for the place,
 * shows the notification, and from then on passes on only the events that carry its number.
 * Whatever fails on the way to showing it ends in onFailed.
 */
import type {HelperPage} from "../browser/helper-page"
import type {SessionBus} from "../dbus/session-bus"
import {Emitter} from "../events"
import type {NotificationOptions, ShellNotification} from "../types"

const server = {
  service: "org.freedesktop.Notifications",
  path: "/org/freedesktop/Notifications",
  interface: "org.freedesktop.Notifications",
}

/** Where notifications are shown, and what it tells about them. */
export interface NotificationPlace {
  /** Answers the notification's number. */
  show(options: NotificationOptions): Promise<number>
  close(id: number): Promise<unknown>
  /**
   * Tells of every notification that the place hears of, so listeners have to compare the number.
   */
  readonly clicked: Emitter<[id: number]>
  readonly closed: Emitter<[id: number]>
}

/** The notification service of Linux desktops. */
export async function busNotifications(bus: SessionBus, applicationName: string): Promise<NotificationPlace> {
  // Fails where no service shows notifications.
  await bus.call(server, "GetCapabilities", "")
  const clicked = new Emitter<[number]>()
  const closed = new Emitter<[number]>()
  // Both subscriptions are in place before the first notification can be shown, so no early click
  // is missed. The service may also report notifications of other programs. Further values of the
  // signals are dropped.
  await bus.onSignal(server, "ActionInvoked", (id: number) => clicked.emit(id))
  await bus.onSignal(server, "NotificationClosed", (id: number) => closed.emit(id))
  return {
    clicked,
    closed,
    // In the call below, 0 means that no earlier notification is replaced, and -1 leaves the
    // duration to the service.
    show({title, body, silent = false}) {
      // The action "default" is a click on the notification itself. Bodies may hold markup, so text is escaped.
      const text = body.replace(/[&<>]/g, sign => `&#${sign.charCodeAt(0)};`)
      // The value of a hint is a variant, written as its signature and the value.
      const hints = [["suppress-sound", ["b", silent]]]
      return bus.call(
        server,
        "Notify",
        "susssasa{sv}i",
        applicationName,
        0,
        "",
        title,
        text,
        ["default", ""],
        hints,
        -1,
      )
    },
    close: id => bus.call(server, "CloseNotification", "u", id),
  }
}

/**
 * Elsewhere the browser shows them, and a page hears of them.
 * @param findPage answers that of the running browser: another one when the browser had to start again
 */
export function pageNotifications(
  findPage: () => Pick<HelperPage, "evaluate" | "messages">,
): NotificationPlace {
  const clicked = new Emitter<[number]>()
  const closed = new Emitter<[number]>()
  let known: ReturnType<typeof findPage> | undefined
  // Subscribes to a page only when it differs from the last one. Without that check each
  // notification would add a listener, and one click would be told several times.
  const listeningPage = () => {
    const page = findPage()
    if (page !== known)
      page.messages.event(text => {
        // "notification-clicked 3" yields the event and the text "3"; other messages of the page
        // are ignored.
        const [event, id] = text.split(" ")
        if (event === "notification-clicked") clicked.emit(Number(id))
        if (event === "notification-closed") closed.emit(Number(id))
      })
    known = page
    return page
  }
  // Counts on when the page changes, so numbers from before a restart never return.
  let lastId = 0
  return {
    clicked,
    closed,
    // The expression stores the notification under its number, where close() finds it, and ends in
    // 0 so that its result is a plain value instead of the notification.
    async show({title, body, silent = false}) {
      const id = ++lastId
      await listeningPage().evaluate(`{
        const notification = new Notification(${JSON.stringify(title)}, ${JSON.stringify({body, silent})})
        notification.onclick = () => tellShell("notification-clicked ${id}")
        notification.onclose = () => tellShell("notification-closed ${id}")
        ;(globalThis.notifications ??= {})[${id}] = notification
        0
      }`)
      return id
    },
    close: async id => listeningPage().evaluate(`globalThis.notifications?.[${id}]?.close()`),
  }
}

/**
 * Returns at once, before anything is shown, so the caller can add listeners in time for the first
 * event.
 */
export function notify(options: NotificationOptions, place: Promise<NotificationPlace>): ShellNotification {
  const appeared = new Emitter()
  const clicked = new Emitter()
  const closed = new Emitter()
  const failed = new Emitter<[string]>()
  const shown = place.then(async there => ({there, id: await there.show(options)}))
  shown.then(
    ({there, id}) => {
      appeared.emit()
      // Compares numbers, as the place speaks for other notifications too.
      const stopClicks = there.clicked.event(clickedId => clickedId === id && clicked.emit())
      // The end removes both listeners, so a notification closes at most once and tells of no
      // clicks afterwards.
      const stopCloses = there.closed.event(closedId => {
        if (closedId !== id) return
        stopClicks()
        stopCloses()
        closed.emit()
      })
    },
    error => failed.emit(error instanceof Error ? error.message : String(error)),
  )
  return {
    onShown: appeared.event,
    onClicked: clicked.event,
    onClosed: closed.event,
    onFailed: failed.event,
    // Waits for the number if the notification is still on its way. Errors are swallowed here;
    // those of showing it reach onFailed.
    close: () => void shown.then(({there, id}) => there.close(id)).catch(() => {}),
  }
}
