/*
 * Checks in a real browser that typed text ends up where the user writes, whatever happens to the
 * focus meanwhile. Named steps act on the development page, either through its `window.page`
 * handle or through real mouse and key input, and each case strings some of them together. A case
 * starts with a click into the visible editor, runs its steps in order, types a final "x" and then
 * compares both documents and the field. The order within a case matters, since each step builds
 * on the focus and the kept text that the one before left behind.
 */
import type {Page} from "playwright-core"
import {expect, it} from "vitest"
import type {} from "../../dev/keyboard/main"
import {openPage} from "../../testing/browser"

/** What happens around somebody who writes. */
const happenings = {
  "an input in the text is drawn anew": page =>
    page.evaluate(() => {
      // The focus ends on an element that is gone, inside an editor that is still there, so the
      // keyboard has to go back to that editor.
      const input = document.createElement("textarea")
      window.page.documents.a.view.dom.append(input)
      input.focus()
      input.remove()
    }),
  "the text is locked": page =>
    page.evaluate(() => {
      // As long as the host is busy, `readyTexts` leaves this editor out, and what is typed waits
      // in the keeper.
      const {host, view} = window.page.documents.a
      host.ariaBusy = "true"
      view.contentDOM.blur()
    }),
  "it is free again": page =>
    page.evaluate(() => {
      window.page.documents.a.host.ariaBusy = null
    }),
  "b is shown unasked": page =>
    page.evaluate(() =>
      window.page.keyboard.showUnasked(async () => {
        // The frames are awaited inside the callback because `showUnasked` counts as running only
        // until its promise settles. A focus lost later would count as "dropped" instead of
        // "covered".
        window.page.show("b")
        // The browser notices with the next frames that what has the focus is hidden.
        for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
      }),
    ),
  "no note shows": page =>
    page.evaluate(() => {
      for (const {host} of Object.values(window.page.documents)) host.hidden = true
    }),
  "notes take long to show": page => page.evaluate(() => window.page.delay()),
  "what was waited for comes": page => page.evaluate(() => window.page.arrive()),
  "a shows": page => page.evaluate(() => window.page.show("a")),
  "something asks for the keyboard": page =>
    page.evaluate(() => {
      // Stands for code that wants the focus by itself and asks `isWriting` first, as it has to.
      if (!window.page.keyboard.isWriting) document.querySelector("button")!.focus()
    }),
  "the user asks for b": page => page.evaluate(() => window.page.keyboard.ask("b")),
  "the user opens a panel": page =>
    page.evaluate(() => {
      // The panel is still empty when it is asked for. With no shown element inside, `hasNoText`
      // is false, so the keyboard waits for its content instead of going back.
      const panel = document.createElement("aside")
      document.body.append(panel)
      window.page.keyboard.ask(panel)
    }),
  "it has a field": page =>
    page.evaluate(() => {
      // The page's own field goes first, so that `#field` means the one in the panel. That one
      // holds "old", which `enterView` selects: typed text replaces it, and the case expects
      // "12x", not "old12x".
      document.querySelector("#field")!.remove()
      document.querySelector("aside")!.innerHTML = "<input id=field value=old>"
    }),
  "it has only a button": page =>
    page.evaluate(() => {
      // Something shows now but nothing can be written in, so `hasNoText` turns true and the
      // keyboard returns to where the user was.
      document.querySelector("aside")!.innerHTML = "<button>Close</button>"
    }),
  "it won't come": page => page.evaluate(() => window.page.keyboard.refuse()),
  "b shows": page => page.evaluate(() => window.page.show("b")),
  "the user presses a button": page => page.click("button"),
  "the user clicks beside everything": page => page.mouse.click(900, 700),
  "the user clicks into b": page => page.click("[data-qz-document-path=b] .cm-content"),
  "the user clicks the field": page => page.click("#field"),
  "the field goes": page => page.evaluate(() => document.querySelector("#field")!.remove()),
  "the user looks at what shows": page => page.keyboard.press("PageDown"),
  "they type 1": page => page.keyboard.type("1"),
  "they paste 2": page =>
    page.evaluate(() => {
      // A paste event made by a script inserts nothing by itself. The "2" arrives only because
      // `leadClipboard` passes the event on from the body to what has the focus.
      const clipboardData = new DataTransfer()
      clipboardData.setData("text/plain", "2")
      const paste = new ClipboardEvent("paste", {clipboardData, bubbles: true, cancelable: true})
      // As the browser does when what has the keyboard shows no text.
      document.body.dispatchEvent(paste)
    }),
  "they press Backspace": page => page.keyboard.press("Backspace"),
  "they undo more than there is": async page => {
    // One more undo than needed could reach text written elsewhere on the page. The case expects
    // the "1" in document a to survive while the field is emptied.
    for (let count = 0; count < 3; count++) await page.keyboard.press("ControlOrMeta+z")
  },
  "they compose 你好": async page => {
    // Composition goes through the browser's debugging protocol, since Playwright's keyboard has
    // no call for it.
    const session = await page.context().newCDPSession(page)
    for (const text of ["n", "ni", "ni hao"]) {
      // Both ends equal the text's length, which puts the caret behind it: 2 and 2 for "ni".
      const [selectionStart, selectionEnd] = [text.length, text.length]
      await session.send("Input.imeSetComposition", {text, selectionStart, selectionEnd})
    }
    // Commits the word in place of the "ni hao" composed so far.
    await session.send("Input.insertText", {text: "你好"})
  },
  "a dialog comes": page =>
    page.evaluate(() => {
      // `openDialog` finds it by `aria-modal`, and the tab index lets the element itself take the
      // focus.
      const dialog = document.createElement("div")
      dialog.ariaModal = "true"
      dialog.tabIndex = -1
      dialog.innerHTML = "<button>OK</button>"
      document.body.append(dialog)
      // What is typed on the dialog is kept for the text below. In the case that uses it, a holds
      // "1", the kept Backspace deletes that, and "你好", "2" and the final "x" follow: "你好2x".
      window.page.keyboard.keepTypedOn(dialog)
      dialog.focus()
    }),
  "they answer it": async page => {
    // Tab moves the focus from the dialog to its button. That must not count as turning elsewhere,
    // or the kept text would be set aside.
    await page.keyboard.press("Tab")
    await page.evaluate(() => document.querySelector("[aria-modal]")!.remove())
  },
  "they answer a question with a long press of Enter": async page => {
    await page.evaluate(() => {
      // The first Enter clicks the button, which removes itself, and the repeats then reach the
      // text. `pressKey` swallows them because the key went down elsewhere, so a holds "x" without
      // empty lines.
      const button = document.createElement("button")
      button.onclick = () => button.remove()
      document.body.append(button)
      button.focus()
    })
    // The browser's protocol tells of a key that is down already as one that is held.
    for (let count = 0; count < 3; count++) await page.keyboard.down("Enter")
    await page.keyboard.up("Enter")
  },
  "it is free again while a menu is open": page =>
    page.evaluate(async () => {
      // With the text locked, this is the keeper's element. Once the state is settled, `move`
      // takes it off the page, and focusing a detached element does nothing, so the late `focus()`
      // below can't pull the keyboard out of the text.
      const before = document.activeElement as HTMLElement
      const menu = document.createElement("div")
      menu.role = "menu"
      menu.tabIndex = -1
      document.body.append(menu)
      menu.focus()
      window.page.documents.a.host.ariaBusy = null
      menu.remove()
      await new Promise(requestAnimationFrame)
      before.focus()
    }),
} satisfies Record<string, (page: Page) => Promise<unknown>>

/**
 * Shared by two cases. The "1" is typed while b covers a, so it belongs to a, and the click into b
 * sets it aside. The first case expects it nowhere, since a has not shown again; the second shows
 * a and expects "1x" there.
 */
const turnedAway = [
  "b is shown unasked",
  "notes take long to show",
  "they type 1",
  "the user clicks into b",
  "what was waited for comes",
] satisfies (keyof typeof happenings)[]

/** The user writes in document "a"; then this happens, and they type "x". */
const cases: [happens: (keyof typeof happenings)[], texts: {a?: string; b?: string; field?: string}][] = [
  [["an input in the text is drawn anew"], {a: "x"}],
  [["the text is locked", "they type 1", "they paste 2", "it is free again"], {a: "12x"}],
  [["they type 1", "the text is locked", "they press Backspace", "it is free again"], {a: "x"}],
  [["the text is locked", "they compose 你好", "they compose 你好", "it is free again"], {a: "你好你好x"}],
  [["the text is locked", "the user presses a button", "they type 1", "it is free again"], {a: "1x"}],
  [
    [
      "they type 1",
      "a dialog comes",
      "they press Backspace",
      "they compose 你好",
      "they paste 2",
      "they answer it",
    ],
    {a: "你好2x"},
  ],
  [["the text is locked", "it is free again while a menu is open"], {a: "x"}],
  [["they answer a question with a long press of Enter"], {a: "x"}],
  [["the user presses a button"], {a: "x"}],
  [["the user clicks beside everything"], {a: "x"}],
  [["the user clicks the field", "something asks for the keyboard"], {field: "x"}],
  [["the user clicks the field", "the field goes"], {a: "x"}],
  [
    ["they type 1", "the user clicks the field", "they type 1", "they undo more than there is"],
    {a: "1", field: "x"},
  ],
  [["b is shown unasked"], {a: "x"}],
  [["b is shown unasked", "something asks for the keyboard"], {a: "x"}],
  [["b is shown unasked", "the user looks at what shows"], {b: "x"}],
  [["no note shows", "the user looks at what shows", "b shows", "something asks for the keyboard"], {b: "x"}],
  [turnedAway, {b: "x"}],
  [[...turnedAway, "a shows"], {a: "1x"}],
  [["b shows"], {b: "x"}],
  [["the user asks for b", "they type 1", "b shows"], {b: "1x"}],
  [["the user asks for b", "they type 1", "the user clicks the field", "b shows"], {b: "1", field: "x"}],
  [
    ["they type 1", "the text is locked", "they type 1", "the user clicks the field", "it is free again"],
    {a: "11", field: "x"},
  ],
  [["the user asks for b", "it won't come"], {a: "x"}],
  [["the user opens a panel", "they type 1", "they paste 2", "it has a field"], {field: "12x"}],
  [["the user opens a panel", "they type 1", "it has only a button"], {a: "1x"}],
  [["the user clicks the field", "the user opens a panel", "it has only a button"], {field: "x"}],
]

// Each case opens a page of its own, so no kept text or focus carries over to the next.
it.each(cases)("after %j, what they type stands where they write", async (happens, texts) => {
  const page = await openPage("dev/keyboard/index.html")
  // Only the visible editor is clicked, as the page holds one for each document.
  await page.click(".cm-content >> visible=true")
  for (const name of happens) await happenings[name](page)
  await page.keyboard.type("x")
  const read = () =>
    page.evaluate(() => {
      const {a, b} = window.page.documents
      // The field may be a textarea or the panel's input; only its value is read, and a removed
      // field counts as empty.
      const field = document.querySelector<HTMLTextAreaElement>("#field")
      return {a: a.view.state.doc.toString(), b: b.view.state.doc.toString(), field: field?.value ?? ""}
    })
  // Polled because kept text is handed over in later microtasks and frames. Texts that a case
  // doesn't name must be empty, so a letter that lands in the wrong place fails it too.
  await expect.poll(read).toEqual({a: "", b: "", field: "", ...texts})
  await page.context().close()
})
