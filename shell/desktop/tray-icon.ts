/*
 * Puts an icon with a menu into a Linux panel by publishing two objects on the message bus, one
 * for the icon and one for its menu, and then announcing them to the panel's watcher. The panel
 * calls back from there: it reads the properties, fetches the menu and reports clicks, which run
 * the functions in the options. The image is first turned into raw points with the help of a
 * browser page. Nothing is updated after publishing, so another icon or menu needs a new
 * connection.
 */
import type {RemoteObject, SessionBus} from "../dbus/session-bus"
import type {TrayOptions} from "../types"

/** Edge of the icon in pixels; panels scale it. */
const iconWidth = 32
const itemPath = "/StatusNotifierItem"
const menuPath = "/StatusNotifierItem/menu"
const itemInterface = "org.kde.StatusNotifierItem"
const menuInterface = "com.canonical.dbusmenu"

const watcher: RemoteObject = {
  service: "org.kde.StatusNotifierWatcher",
  path: "/StatusNotifierWatcher",
  interface: "org.kde.StatusNotifierWatcher",
}

/** Width, height, and each point as alpha, red, green and blue. */
export type Pixels = [width: number, height: number, points: Buffer]

/** Reads an image's points with the help of a page, scaled to the icon's width. */
export async function readPixels(
  evaluate: <Value>(expression: string) => Promise<Value>,
  image: string,
): Promise<Pixels> {
  // The page keeps the proportions: an image of 64 by 32 becomes 32 by 16. The points come back as
  // base64 text, since the result has to travel out of the page.
  const [width, height, colours] = await evaluate<[number, number, string]>(`(async () => {
    const image = await createImageBitmap(await (await fetch(${JSON.stringify(image)})).blob())
    const height = Math.round(image.height * ${iconWidth} / image.width)
    const context = new OffscreenCanvas(${iconWidth}, height).getContext("2d")
    context.imageSmoothingQuality = "high"
    context.drawImage(image, 0, 0, ${iconWidth}, height)
    const {data} = context.getImageData(0, 0, ${iconWidth}, height)
    return [${iconWidth}, height, btoa(String.fromCharCode(...data))]
  })()`)
  const points = Buffer.from(colours, "base64")
  // The canvas gives red, green, blue, alpha, but the panel wants alpha first. For 1, 2, 3, 255
  // the copy yields 1, 1, 2, 3 and the last step 255, 1, 2, 3. Alpha is read beforehand because
  // the copy overwrites it.
  for (let index = 0; index < points.length; index += 4) {
    const alpha = points[index + 3]!
    points.copyWithin(index + 1, index, index + 3)
    points[index] = alpha
  }
  return [width, height, points]
}

/**
 * Puts an icon into the desktop's panel, on a connection to the message bus of its own: closing that takes
 * the icon away. Fails where no panel shows such icons.
 */
export async function showTrayIcon(bus: SessionBus, title: string, pixels: Pixels, options: TrayOptions) {
  const properties = {...watcher, interface: "org.freedesktop.DBus.Properties"}
  // The reply is a variant: its parsed signature, then a list with the value.
  const [, [hasPanel]] = await bus.call<[unknown, [boolean]]>(
    properties,
    "Get",
    "ss",
    watcher.interface,
    "IsStatusNotifierHostRegistered",
  )
  if (!hasPanel) throw new Error("No panel shows tray icons")
  // Both objects have to be there before the registration, as the panel may read them as soon as
  // it hears of the icon.
  publishItem(bus, title, pixels, options)
  publishMenu(bus, options)
  // Registers the connection's own name, which vanishes from the bus when the connection closes.
  await bus.call(watcher, "RegisterStatusNotifierItem", "s", bus.name)
}

/**
 * The signatures and the values below belong together by name. IconPixmap is a list of sizes, here
 * with one entry, and Menu leads the panel to the object that publishMenu offers.
 */
function publishItem(bus: SessionBus, title: string, pixels: Pixels, {tooltip, onClick}: TrayOptions) {
  bus.publish(
    itemPath,
    {
      name: itemInterface,
      methods: {
        Activate: ["ii", ""],
        SecondaryActivate: ["ii", ""],
        ContextMenu: ["ii", ""],
        Scroll: ["is", ""],
      },
      signals: {NewIcon: [""], NewStatus: ["s"]},
      properties: {
        Category: "s",
        Id: "s",
        Title: "s",
        Status: "s",
        WindowId: "i",
        IconName: "s",
        IconPixmap: "a(iiay)",
        ToolTip: "(sa(iiay)ss)",
        ItemIsMenu: "b",
        Menu: "o",
      },
    },
    {
      Category: "ApplicationStatus",
      Id: title,
      Title: title,
      Status: "Active",
      WindowId: 0,
      IconName: "",
      IconPixmap: [pixels],
      ToolTip: ["", [], tooltip, ""],
      ItemIsMenu: false,
      Menu: menuPath,
      // The panel sends the pointer's position along, which onClick does not get.
      Activate: () => onClick(),
      SecondaryActivate: () => onClick(),
      ContextMenu() {},
      Scroll() {},
    },
  )
}

function publishMenu(bus: SessionBus, {menu}: TrayOptions) {
  // Number 0 is the menu itself.
  const item = (id: number) => [
    id,
    id ? [["label", ["s", menu[id - 1]!.label]]] : [["children-display", ["s", "submenu"]]],
  ]
  // Entries are numbered from 1, so entry `id` is found at menu[id - 1].
  const ids = menu.map((_, index) => index + 1)
  bus.publish(
    menuPath,
    {
      name: menuInterface,
      methods: {
        GetLayout: ["iias", "u(ia{sv}av)"],
        GetGroupProperties: ["aias", "a(ia{sv})"],
        GetProperty: ["is", "v"],
        Event: ["isvu", ""],
        EventGroup: ["a(isvu)", "ai"],
        AboutToShow: ["i", "b"],
        AboutToShowGroup: ["ai", "aiai"],
      },
      signals: {LayoutUpdated: ["ui"], ItemsPropertiesUpdated: ["a(ia{sv})a(ias)"]},
      properties: {Version: "u", Status: "s", TextDirection: "s", IconThemePath: "as"},
    },
    {
      Version: 3,
      Status: "normal",
      TextDirection: "ltr",
      IconThemePath: [],
      // Answers the layout's revision, always 1 as the menu stays the same, and the wanted item.
      // Only the menu itself, number 0, has children; the depth and the property names that the
      // panel sends are ignored.
      GetLayout: (parent: number) => {
        // Each child is a variant, a signature with its value, and the value ends in an empty list
        // because entries have no submenus.
        const children = parent ? [] : ids.map(id => ["(ia{sv}av)", [...item(id), []]])
        return [1, [...item(parent), children]]
      },
      // An empty list asks for all items, the menu itself included.
      GetGroupProperties: (wanted: number[]) => (wanted.length ? wanted : [0, ...ids]).map(item),
      GetProperty: (id: number) => ["s", menu[id - 1]?.label ?? ""],
      // Panels also report events such as hovering, which do nothing. Number 0 or one past the end
      // finds no entry and is ignored.
      Event: (id: number, event: string) => {
        if (event === "clicked") menu[id - 1]?.run()
      },
      // The same for several events in one call, run in the order given.
      EventGroup: (events: [number, string][]) => {
        for (const [id, event] of events) if (event === "clicked") menu[id - 1]?.run()
        return []
      },
      // Tells the panel that it need not fetch the layout again before opening the menu.
      AboutToShow: () => false,
      AboutToShowGroup: () => [[], []],
    },
  )
}
