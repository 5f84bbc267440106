/*
 * Runs the notification and tray code against a private message bus instead of the user's own. The
 * tests hold one connection, the panel, which publishes fake desktop services and records what
 * they are asked; the code under test opens further connections through the address in the
 * environment. All tests share the daemon, that connection and the list of shown notifications,
 * which is emptied before each test. Messages cross process borders, so most expectations are
 * polled for rather than checked at once.
 */
import {type ChildProcess, spawn, spawnSync} from "node:child_process"
import {afterAll, beforeAll, beforeEach, describe, expect, it} from "vitest"
import {spawnApplication} from "../../testing/application"
import {type RemoteObject, SessionBus} from "../dbus/session-bus"
import {until} from "../test-shell"
import {busNotifications, notify} from "./notifications"
import {type Pixels, showTrayIcon} from "./tray-icon"

/**
 * The status is null when the program cannot be started, and then the suite is skipped.
 */
const hasDaemon = spawnSync("dbus-daemon", ["--version"]).status === 0

/** A real message bus; the test plays the desktop's panel and notification service on it. */
describe.runIf(hasDaemon)("on a desktop's message bus", () => {
  let daemon: ChildProcess
  let panel: SessionBus
  const notifications = "org.freedesktop.Notifications"
  /** What the panel was asked to show. */
  const shown: unknown[][] = []
  const before = process.env.DBUS_SESSION_BUS_ADDRESS

  // The order matters: the daemon prints its address, the environment takes it over, and only then
  // can a connection find this bus. The name is requested last, when the service behind it can
  // already answer.
  beforeAll(async () => {
    daemon = spawn("dbus-daemon", ["--session", "--nofork", "--print-address"])
    process.env.DBUS_SESSION_BUS_ADDRESS = await new Promise<string>(resolve =>
      daemon.stdout!.once("data", line => resolve(String(line).trim())),
    )
    panel = await SessionBus.connect()
    panel.publish(
      "/org/freedesktop/Notifications",
      {
        name: notifications,
        methods: {
          GetCapabilities: ["", "as"],
          Notify: ["susssasa{sv}i", "u"],
          CloseNotification: ["u", ""],
        },
        signals: {},
        properties: {},
      },
      {
        GetCapabilities: () => ["body"],
        // push answers the new length, so the first notification of a test gets the number 1 + 6 =
        // 7, which the signals below use. Only the first five arguments are kept, the last of them
        // being the body.
        Notify: (...args: unknown[]) => shown.push(args.slice(0, 5)) + 6,
        CloseNotification() {},
      },
    )
    await takeName(notifications)
  })
  // Emptied in place, because the published service holds this very array; it also makes the
  // numbers start at 7 again.
  beforeEach(() => void shown.splice(0))
  afterAll(() => {
    panel?.close()
    daemon?.kill()
    process.env.DBUS_SESSION_BUS_ADDRESS = before
  })

  // Asks the bus itself for a well-known name, by which others then reach the panel's objects. It
  // is declared after the hook that uses it, which works because hooks run later.
  const takeName = (name: string) => {
    const bus = {
      service: "org.freedesktop.DBus",
      path: "/org/freedesktop/DBus",
      interface: "org.freedesktop.DBus",
    }
    return panel.call(bus, "RequestName", "su", name, 0)
  }

  it("shows a notification and hears of clicks and its end", async () => {
    const notification = notify(
      {title: "Agenda", body: "1 < 2 & more"},
      busNotifications(await SessionBus.connect(), "Test"),
    )
    const events: string[] = []
    notification.onShown(() => events.push("shown"))
    notification.onClicked(() => events.push("clicked"))
    notification.onClosed(() => events.push("closed"))
    await until(() => shown.length > 0)
    // The signs are escaped by their character codes: "<" is 60 and "&" is 38.
    expect(shown[0]).toEqual(["Test", 0, "", "Agenda", "1 &#60; 2 &#38; more"])
    const signal = (member: string, second: string, ...values: unknown[]) =>
      panel.emit("/org/freedesktop/Notifications", notifications, member, second, ...values)
    signal("ActionInvoked", "us", 99, "default") // another program's notification
    // The notification starts to listen only when the answer with its number has arrived, which
    // may be after the panel recorded the request. The click is therefore repeated until it is
    // heard.
    await until(() => {
      signal("ActionInvoked", "us", 7, "default")
      return events.includes("clicked")
    })
    // Once is enough here: the listeners for clicks and for the end are added in the same step,
    // and a click has been heard.
    signal("NotificationClosed", "uu", 7, 2)
    await until(() => events.at(-1) === "closed")
  })

  it("tells there what keeps the application from starting, for those who see no terminal", async () => {
    const run = await spawnApplication({environment: {FOLIVANT_BROWSER: "/nowhere/browser"}})
    await run.until(() => shown.length > 0)
    // The last of the five recorded arguments is the body.
    expect(shown[0]!.at(-1)).toBe("FOLIVANT_BROWSER names no program: /nowhere/browser")
  })

  it("puts an icon with a menu into the panel, which goes with its connection", async () => {
    const watcher = "org.kde.StatusNotifierWatcher"
    const registered: string[] = []
    panel.publish(
      "/StatusNotifierWatcher",
      {
        name: watcher,
        methods: {RegisterStatusNotifierItem: ["s", ""]},
        signals: {},
        properties: {IsStatusNotifierHostRegistered: "b"},
      },
      {
        IsStatusNotifierHostRegistered: true,
        // Records the connection name under which the icon can be reached; the calls below go to
        // it.
        RegisterStatusNotifierItem: (service: string) => void registered.push(service),
      },
    )
    await takeName(watcher)
    const used: string[] = []
    // A single point: alpha 255, red 1, green 2, blue 3.
    const pixels: Pixels = [1, 1, Buffer.from([255, 1, 2, 3])]
    // The icon gets a connection apart from the panel's, since closing it is what removes the
    // icon.
    const bus = await SessionBus.connect()
    await showTrayIcon(bus, "Test", pixels, {
      image: "",
      tooltip: "Test is here",
      onClick: () => used.push("icon"),
      menu: [
        {label: "Show", run: () => used.push("show")},
        {label: "Quit", run: () => used.push("quit")},
      ],
    })

    const item: RemoteObject = {
      service: registered[0]!,
      path: "/StatusNotifierItem",
      interface: "org.kde.StatusNotifierItem",
    }
    const properties = {...item, interface: "org.freedesktop.DBus.Properties"}
    // A property arrives as a variant, a pair of its parsed signature and a list holding the
    // value, hence the skipped first element.
    const [, [icon]] = await panel.call<[unknown, [[number, number, Buffer][]]]>(
      ...([properties, "Get", "ss", item.interface, "IconPixmap"] as const),
    )
    expect([icon[0]![0], icon[0]![1], [...icon[0]![2]]]).toEqual([1, 1, [255, 1, 2, 3]])
    await panel.call(item, "Activate", "ii", 0, 0)

    const [, [menuPath]] = await panel.call<[unknown, [string]]>(
      ...([properties, "Get", "ss", item.interface, "Menu"] as const),
    )
    const menu = {...item, path: menuPath, interface: "com.canonical.dbusmenu"}
    expect(JSON.stringify(await panel.call(menu, "GetGroupProperties", "aias", [1, 2], []))).toMatch(
      /Show.*Quit/,
    )
    await panel.call(menu, "GetLayout", "iias", 0, -1, [])
    // Entries count from 1, so number 2 is "Quit".
    await panel.call(menu, "Event", "isvu", 2, "clicked", ["s", ""], 0)
    expect(used).toEqual(["icon", "quit"])

    bus.close()
    // The bus drops the name some time after the connection closes; from then on a call to it
    // rejects.
    await until(() =>
      panel.call(item, "Activate", "ii", 0, 0).then(
        () => false,
        () => true,
      ),
    )
  })
})
