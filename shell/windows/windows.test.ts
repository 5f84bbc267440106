/*
 * Runs real windows of one shared test shell and checks what the host hears against what the page
 * itself reports. Tests give commands through `ShellWindow`, run scripts in the page with
 * `evaluate`, and play the browser's or the user's part by sending protocol messages over the
 * page's session. Events arrive later than the action that causes them, so listeners are set first
 * and `until` waits for their effect; where nothing may happen, a test sleeps and then looks. The
 * shell starts once for the file, so a window that a test leaves open is still there for the next
 * one.
 */
import {writeFile} from "node:fs/promises"
import {createServer} from "node:http"
import type {AddressInfo} from "node:net"
import {join} from "node:path"
import {setTimeout as sleep} from "node:timers/promises"
import {afterAll, beforeAll, describe, expect, it} from "vitest"
import {startTestShell, type TestShell, until} from "../test-shell"
import type {ShellWindow} from "../types"

let test: TestShell
beforeAll(async () => {
  // As on small systems and over ssh: files with any letters in their names must arrive all the same.
  process.env.LC_ALL = "C"
  test = await startTestShell()
})
// If the start failed, `test` is still undefined and there is nothing to stop.
afterAll(() => test?.stop())

/** Collects the names of the events that a window raises. */
function record(window: ShellWindow, ...names: (keyof ShellWindow)[]) {
  const heard: string[] = []
  for (const name of names) {
    // The type allows all keys of a window, so the cast takes it on trust that the name is an
    // event's. The function is then called without its window, which works because the events are
    // plain fields that need no `this`.
    const listen = window[name] as (listener: (detail?: unknown) => void) => void
    listen(detail => heard.push(typeof detail === "string" ? `${name} ${detail}` : name))
  }
  return heard
}

/** Collects the links that any window gives to the host. */
function recordLinks() {
  const heard: string[] = []
  // Listens to the windows that exist at this moment, so a test has to open its own window before
  // it calls this.
  for (const window of test.shell.windows.all()) window.onExternalLink(url => heard.push(url))
  return heard
}

const address = (window: ShellWindow) => window.evaluate<string>("location.href")

describe("a window", () => {
  it("takes commands before it is there, and tells its state", async () => {
    const window = test.shell.windows.create({
      title: "Early",
      bounds: {x: 40, y: 50, width: 700, height: 500},
    })
    // Nothing needs to be attached yet: the new bounds are merged and readable at once, while the
    // command to the browser waits in the window's queue. With only a width given, x, y and height
    // stay 40, 50 and 500.
    window.setBounds({width: 640})
    expect(window.bounds).toEqual({x: 40, y: 50, width: 640, height: 500})
    await window.loadPage("../shell/blank.html", {name: "value", empty: ""})
    // The page's own width shows that the early `setBounds` reached the real window and not just
    // the stored values.
    expect(await window.evaluate("[document.title, innerWidth]")).toEqual(["Early", 640])
    // An empty parameter has to differ from a missing one, and "toString" must not be found as
    // something that every object inherits.
    expect(
      await window.evaluate(`["name", "empty", "toString"].map(name => desktopBridge.getParam(name))`),
    ).toEqual(["value", "", null])

    const heard = record(window, "onMaximised", "onRestored", "onClosed")
    window.maximise()
    await until(() => window.isMaximised)
    window.restore()
    await until(() => !window.isMaximised)
    window.destroy()
    // No wait is needed after `destroy`, which raises `onClosed` before it returns.
    expect(heard).toEqual(["onMaximised", "onRestored", "onClosed"])
    expect(test.shell.windows.all()).not.toContain(window)
  })

  it("stays open until the host agrees", async () => {
    const window = await test.openWindow()
    // Keeps the window open until `stop` takes the listener away again.
    const stop = window.onCloseRequested(event => event.preventDefault())
    const heard = record(window, "onCloseRequested", "onClosed")
    // Closing this way lets the page's beforeunload question come up first. The window answers it
    // by calling its own `close`, which asks the host.
    const closeButton = () => test.shell.windows.get(window.id)!.target!.session.send("Page.close")
    await closeButton()
    await until(() => heard.length)
    window.close()
    // One request came through the page and one from `close` directly; `close` asks its listeners
    // at once, so the second is already there.
    expect(heard).toEqual(["onCloseRequested", "onCloseRequested"])
    // The page must have survived the refused closing, not just the window.
    expect(await window.evaluate("1 + 1")).toBe(2)
    stop()
    await closeButton()
    await until(() => window.isDestroyed)
  })

  it("stays, with its page, when somebody goes back or reloads", async () => {
    const window = await test.openWindow()
    const heard = record(window, "onCloseRequested", "onClosed", "onPageLeft")
    const {session} = test.shell.windows.get(window.id)!.target!
    // Set up before the reload, or the closing of the dialog could be missed.
    const asked = new Promise<void>(resolve => session.on("Page.javascriptDialogClosed", () => resolve()))
    await window.evaluate("window.isSame = true, history.length, history.back()")
    // Not awaited: the dialog holds the reload up, and the test goes by the dialog's end instead
    // of this answer.
    session.send("Page.reload").catch(() => {})
    await asked
    // The mark lives on the page's global object, so a freshly loaded document would not have it.
    expect(await window.evaluate("isSame")).toBe(true)
    expect(heard).toEqual([])
    // After a refused reload, a closing must still count as one: the window closes itself when the
    // page has no destination, and otherwise takes the dialog for a wish to go elsewhere.
    session.send("Page.close").catch(() => {})
    await until(() => window.isDestroyed)
  })

  it("comes back after its page's process died or hung", async () => {
    const window = await test.openWindow()
    const heard = record(window, "onPageGone", "onPageLeft", "onPageLoaded", "onLink")
    // This script never ends. `evaluate` wraps the page's answer in an object, so the command
    // queue goes on without waiting for it and the load below gets its turn.
    window.evaluate("for (;;);").catch(() => {})
    await window.loadHtml(`<h1>Recovery</h1><a href="recover://reload">Reload</a>`)
    expect(window.content).toBe("html")
    await window.evaluate(`document.querySelector("a").click()`)
    await until(() => heard.length === 3)
    // `onPageGone` must be missing, since the window doesn't report a page that is being ended on
    // purpose. The link has a scheme of its own: content given as HTML passes on whatever link is
    // followed, while an application page would drop this one.
    expect(heard).toEqual(["onPageLeft", "onPageLoaded", "onLink recover://reload"])
    // The bridge belongs to application pages; HTML from the host gets none, and the next load has
    // to bring it back.
    expect(await window.evaluate("typeof desktopBridge")).toBe("undefined")
    await window.loadPage("../shell/blank.html")
    expect(await window.evaluate("typeof desktopBridge")).toBe("object")
  })

  it("closes with a page that can't be asked, unless the host still wants it", async () => {
    const other = await test.openWindow()
    for (const isWanted of [false, true]) {
      const window = await test.openWindow()
      const heard = record(window, "onCloseRequested", "onClosed")
      // Prevents the closing in the second round only; in the first, the listener just looks on.
      const stop = window.onCloseRequested(event => isWanted && event.preventDefault())
      // Waits for the reason "killed" in particular, so a page that ended for another reason would
      // leave the test hanging here.
      const gone = new Promise<string>(resolve =>
        window.onPageGone(({reason}) => reason === "killed" && resolve(reason)),
      )
      const targetOf = ({id}: ShellWindow) => test.shell.windows.get(id)!.target!
      // As the browser does it when nothing answers.
      await targetOf(other).session.send("Target.closeTarget", {targetId: targetOf(window).id})
      if (isWanted) {
        await gone
        // A load waits until the window has a page attached, so its success shows that the window
        // is usable again.
        await window.loadHtml("<h1>Recovery</h1>")
      } else await until(() => window.isDestroyed)
      // The host is asked exactly once in both rounds, and a window that it keeps never raises
      // `onClosed`.
      expect(heard).toEqual(isWanted ? ["onCloseRequested"] : ["onCloseRequested", "onClosed"])
      stop()
      // Does nothing in the first round, where the window is already destroyed.
      window.destroy()
    }
  })

  it("shows the browser's menu in text only", async () => {
    const window = await test.openWindow()
    const shown = await window.evaluate(`
      document.body.innerHTML = "<p>text</p><input><div contenteditable><b>bold</b></div>"
      const opens = selector => document.querySelector(selector)
        .dispatchEvent(new MouseEvent("contextmenu", {bubbles: true, cancelable: true}))
      const shown = ["body", "p", "input", "b"].map(opens)
      getSelection().selectAllChildren(document.querySelector("p"))
      ;[...shown, opens("p")]`)
    // `dispatchEvent` answers false when a listener prevented the default. So the body and the
    // plain paragraph get no menu, while the input, the bold text inside an editable element, and
    // the same paragraph with its text selected do.
    expect(shown).toEqual([false, false, true, true, true])
  })

  it("gives its shortcuts to the host and leaves other keys to the page", async () => {
    const window = await test.openWindow()
    const pressed: boolean[] = []
    window.setShortcuts([{shortcut: {key: "w", control: true}, run: ({isRepeat}) => pressed.push(isRepeat)}])
    const press = (init: string) =>
      `document.body.dispatchEvent(new KeyboardEvent("keydown", {bubbles: true, cancelable: true, ${init}}))`
    // `setShortcuts` returns nothing to wait for, and a press reaches the host as a separate
    // report, so the key is pressed until one is heard. The capital W also shows that the letter's
    // case doesn't matter.
    await until(async () => {
      await window.evaluate(press(`key: "W", ctrlKey: true`))
      return pressed.length > 0
    })
    // Emptied in place, because the shortcut's `run` keeps pushing to this same array.
    pressed.length = 0
    // Five presses, then the keys that the page saw. The first is the shortcut and stays hidden
    // from the page, so the single "w" in `seen` comes from the second press, where Shift makes it
    // another key. That one and Ctrl+N reach the page but lose their effect in the browser; Ctrl+V
    // and Ctrl++ keep theirs.
    const answers = await window.evaluate(`
      window.seen = []
      addEventListener("keydown", event => seen.push(event.key))
      ;[${press(`key: "w", ctrlKey: true, repeat: true`)}, ${press(`key: "w", ctrlKey: true, shiftKey: true`)},
        ${press(`key: "n", ctrlKey: true`)}, ${press(`key: "v", ctrlKey: true`)},
        ${press(`key: "+", ctrlKey: true`)}, seen]`)
    // False: the browser's own answer to the key was prevented.
    expect(answers).toEqual([false, false, false, true, true, ["w", "n", "v", "+"]])
    await until(() => pressed.length)
    expect(pressed).toEqual([true])
  })
})

describe("the document lock", () => {
  // The last column is what the host must hear, or undefined for nothing. Web and mail addresses
  // are passed on. A file address is not external and is dropped, and so is "about:blank", because
  // without a decision by the host a new window is treated as a followed link. The form's address
  // gains a "?" from being submitted with no fields.
  it.each([
    ["a script", `location.href = "https://example.org/script"`, "https://example.org/script"],
    ["a link", `link("https://example.org/link")`, "https://example.org/link"],
    ["a link to a new window", `link("https://example.org/blank", "_blank")`, "https://example.org/blank"],
    ["a scripted window", `open("https://example.org/open")`, "https://example.org/open"],
    ["a mail link", `link("mailto:a@example.org")`, "mailto:a@example.org"],
    ["a form", `form("https://example.org/form")`, "https://example.org/form?"],
    ["a local file", `location.href = "file:///etc/hosts"`, undefined],
    ["a local file in a frame", `frame("file:///etc/hosts")`, undefined],
    ["a new window of its own", `open("about:blank")`, undefined],
  ])("keeps the page in place: %s", async (_name, action, opened) => {
    const window = await test.openWindow()
    const before = await address(window)
    const heard = recordLinks()
    // The closing 0 is the script's result, so that nothing the action returns, such as a window,
    // has to be carried back.
    await window.evaluate(`
      const link = (href, target = "") => Object.assign(document.body.appendChild(document.createElement("a")), {href, target}).click()
      const form = action => Object.assign(document.body.appendChild(document.createElement("form")), {action}).submit()
      const frame = src => document.body.append(Object.assign(document.createElement("iframe"), {src, id: "frame"}))
      ${action}; 0`)
    if (opened) await until(() => heard.length)
    // For rows that expect nothing this is the only wait; for the others it leaves time for a
    // second report or a late navigation to show.
    await sleep(300)
    expect(heard).toEqual(opened ? [opened] : [])
    expect(await address(window)).toBe(before)
    // Matters for the row with a frame: its document must be out of reach or empty. Without a
    // frame the text is empty anyway.
    expect(
      await window.evaluate("document.querySelector('#frame')?.contentDocument?.body?.textContent || ''"),
    ).toBe("")
    window.destroy()
  })
})

/** One page that is a link all over. */
const pdf = (link: string) => `%PDF-1.4
1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 300 300] /Annots [4 0 R]>> endobj
4 0 obj <</Type /Annot /Subtype /Link /Rect [0 0 300 300] /A <</S /URI /URI (${link})>>>> endobj
trailer <</Root 1 0 R>>`

// The link covers the whole page of the PDF, so a click near the middle of the frame hits it
// without knowing the reader's layout.
describe("a PDF in a frame", () => {
  it.each([
    ["a click", "left", 0],
    ["Ctrl and a click", "left", 2],
    ["the middle button", "middle", 0],
  ] as const)("has its links followed outside with %s", async (_name, button, modifiers) => {
    const window = await test.openWindow()
    const before = await address(window)
    const heard = recordLinks()
    const link = "https://example.org/pdf"
    await window.evaluate(`
      const file = new Blob([${JSON.stringify(pdf(link))}], {type: "application/pdf"})
      const frame = Object.assign(document.createElement("iframe"), {src: URL.createObjectURL(file)})
      frame.style = "position: fixed; inset: 0; width: 100%; height: 100%"
      document.body.append(frame)`)
    const {session} = test.shell.windows.get(window.id)!.target!
    // The browser's reader takes its time to come, and to take clicks.
    await until(async () => {
      // The reader runs as an extension's page, and its target in the list is the sign that it has
      // started.
      const {targetInfos} = await session.send("Target.getTargets")
      return targetInfos.some(({url}) => url.startsWith("chrome-extension:"))
    })
    // A click that comes too early is lost, so clicks are repeated until a link is heard.
    await until(async () => {
      for (const type of ["mousePressed", "mouseReleased"] as const)
        await session.send("Input.dispatchMouseEvent", {
          type,
          button,
          modifiers,
          x: 400,
          y: 300,
          clickCount: 1,
        })
      await sleep(300)
      return heard.length
    })
    // Repeated clicks may report the link more than once; what counts is that no other address was
    // heard.
    expect([...new Set(heard)]).toEqual([link])
    expect(await address(window)).toBe(before)
    window.destroy()
  })
})

// With the keyboard inside a frame, the page's own listeners don't get the keys. The guard reports
// such a key to the host, which has the page's guard press it again; that copy is made by script
// and so is not trusted, which is how the listener below tells it from a real one.
describe("a key that would make the browser act", () => {
  it.each([
    ["a PDF", `src: URL.createObjectURL(new Blob([\`${pdf("")}\`], {type: "application/pdf"}))`],
    ["a page without scripts", `sandbox: "", srcdoc: "<h1>A page</h1>"`],
  ])("is the page's after a click on %s in a frame", async (_name, properties) => {
    const window = await test.openWindow()
    await window.evaluate(`
      window.keys = []
      // Until the frame has the keyboard, the page gets the real ones.
      addEventListener("keydown", ({isTrusted, key, ctrlKey}) => isTrusted || keys.push([key, ctrlKey]))
      const frame = Object.assign(document.createElement("iframe"), {${properties}})
      frame.style = "position: fixed; inset: 0; width: 100%; height: 100%"
      new Promise(resolve => {
        frame.onload = resolve
        document.body.append(frame)
      })`)
    const {session} = test.shell.windows.get(window.id)!.target!
    // The browser's reader takes its time to come.
    const heard = await until(async () => {
      // The click moves the keyboard into the frame. Click and key are repeated together, since an
      // early click may find nothing there to take it.
      for (const type of ["mousePressed", "mouseReleased"] as const)
        await session.send("Input.dispatchMouseEvent", {type, button: "left", x: 400, y: 300, clickCount: 1})
      const key = {key: "w", code: "KeyW", windowsVirtualKeyCode: 87, modifiers: 2}
      for (const type of ["rawKeyDown", "keyUp"] as const)
        await session.send("Input.dispatchKeyEvent", {...key, type})
      // Undefined until the first copied key arrives, which keeps the loop going.
      return window.evaluate<unknown>("keys[0]")
    })
    expect(heard).toEqual(["w", true])
    window.destroy()
  })
})

describe("a file from the desktop", () => {
  // The default name has letters outside ASCII, which puts the "C" locale set at the start to the
  // test.
  const prepare = async (name = "Notes 你好.md") => {
    const path = join(test.folder, name)
    await writeFile(path, "text")
    const window = await test.openWindow()
    const {session} = test.shell.windows.get(window.id)!.target!
    const drop = async () => {
      const data = {items: [], files: [path], dragOperationsMask: 1}
      // The three steps of a real drag, in order, each at the same point, so a page can check
      // where the drop came.
      for (const type of ["dragEnter", "dragOver", "drop"] as const)
        await session.send("Input.dispatchDragEvent", {type, x: 50, y: 50, data})
    }
    return {path, window, session, drop}
  }
  const paths = "[...event.dataTransfer.files].map(desktopBridge.getPathForFile)"

  it("has its path when the page handles the drop", async () => {
    const {path, window, drop} = await prepare()
    // A page shows that it takes drops by preventing the default of "dragover"; without that there
    // would be no drop event.
    await window.evaluate(`
      addEventListener("dragover", event => event.preventDefault())
      addEventListener("drop", event => window.dropped = [event.clientX, ...${paths}], true)`)
    await drop()
    // The 50 is the drop's x: the page must get the event with its place intact as well as the
    // path.
    expect(await until(() => window.evaluate<unknown[] | undefined>("window.dropped"))).toEqual([50, path])
  })

  it("has its path when a file input tells of it", async () => {
    const {path, window, session} = await prepare()
    await window.evaluate(`
      const input = document.body.appendChild(Object.assign(document.createElement("input"), {type: "file"}))
      input.addEventListener("change", () => window.path = desktopBridge.getPathForFile(input.files[0]))`)
    // Asked for directly over the session because the next message needs the browser's handle to
    // the element, not its value.
    const {result} = await session.send("Runtime.evaluate", {expression: "document.querySelector('input')"})
    await session.send("DOM.setFileInputFiles", {files: [path], objectId: result.objectId})
    expect(await until(() => window.evaluate<string | undefined>("window.path"))).toBe(path)
  })

  it("loads nothing when it is a page and falls on a frame", async () => {
    const asked: (string | undefined)[] = []
    // Notes each request; one would mean that the dropped page was loaded, since its picture
    // points here.
    const server = createServer(({url}, response) => {
      asked.push(url)
      response.end()
    })
    // Port 0 lets the system choose a free one, which is read back afterwards.
    await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
    const {port} = server.address() as AddressInfo
    const picture = `<img src="http://127.0.0.1:${port}/`
    const {path, window, drop} = await prepare("page.html")
    // Replaces the text that `prepare` wrote, as the port had to be known first.
    await writeFile(path, `${picture}dropped">`)
    await window.evaluate(`
      const frame = Object.assign(document.createElement("iframe"), {srcdoc: "A page"})
      frame.sandbox = ""
      frame.style = "position: fixed; inset: 0; width: 100%; height: 100%"
      new Promise(resolve => {
        frame.onload = resolve
        document.body.append(frame)
      })`)
    const before = await address(window)
    await drop()
    // No event tells that nothing was loaded, so the test leaves ample time for a request to come.
    await sleep(1500)
    expect(await address(window)).toBe(before)
    expect(asked).toEqual([])
    server.close()
  })

  // This page has no drag listeners, which is the case where a browser would open the file in its
  // place.
  it("does not replace a page that has no use for it", async () => {
    const {window, drop} = await prepare()
    const before = await address(window)
    await drop()
    await sleep(300)
    expect(await address(window)).toBe(before)
    expect(test.shell.windows.all()).toContain(window)
  })
})

it("lets a page open a window with the host's leave", async () => {
  const window = await test.openWindow()
  // Only this address and frame name get a window; for other requests the answer is undefined, and
  // they are treated as followed links.
  window.decideOpenWindow(({url, frameName}) =>
    url === "about:blank" && frameName === "panel"
      ? {title: "Panel", bounds: {x: 10, y: 10, width: 300, height: 200}}
      : undefined,
  )
  const opened = new Promise<ShellWindow>(resolve => window.onChildWindow(child => resolve(child)))
  // The panel is kept on the opener's global object because later scripts use it again.
  await window.evaluate(
    `window.panel = open("about:blank", "panel"); panel.document.body.append("from the opener"); 0`,
  )
  const panel = await opened
  expect(await panel.evaluate("[document.body.textContent, opener !== null]")).toEqual([
    "from the opener",
    true,
  ])
  test.shell.bridge.handle("who asks", ({id}) => id)
  // The call starts from the opener's script but goes through the panel's bridge, so the host must
  // see the panel as the caller.
  expect(await window.evaluate(`panel.desktopBridge.invoke("who asks")`)).toBe(panel.id)
  const stop = panel.onCloseRequested(event => event.preventDefault())
  const heard = record(panel, "onCloseRequested")
  await test.shell.windows.get(panel.id)!.target!.session.send("Page.close")
  await until(() => heard.length)
  // The content came from the opener and could not be loaded again, so a refused closing must
  // leave it untouched.
  expect(await panel.evaluate("document.body.textContent")).toBe("from the opener")
  stop()
  // With the host's objection gone, a closing that the opener asks for goes through.
  await window.evaluate("panel.close()")
  await until(() => panel.isDestroyed)
})
