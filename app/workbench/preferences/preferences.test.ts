/*
 * Drives the settings dialog of a running workbench and checks its effect on open notes, stored
 * files, shortcuts, memory and other windows. The helpers read the shared workbench variable when
 * they are called, so a test has to assign it before it uses them. The first test starts a
 * workbench of its own, which it quits and starts again; the others get theirs from begin.
 * Preferences are stored only after a pause without changes, which is why the settings file is
 * polled.
 */
import {readFile, writeFile} from "node:fs/promises"
import {join} from "node:path"
import {expect, it} from "vitest"
import {shareWorkbench} from "../../../testing/shared-workbench"
import {startWorkbench, type Workbench} from "../../../testing/workbench"

let workbench: Workbench
/**
 * With autosave off, typed text doesn't reach the disk by itself, so a test can tell a note's old
 * text from what was saved under another name.
 */
const begin = shareWorkbench({settings: {"editor.preferences": {autoSave: false}}})

const button = (name: string) => workbench.page.getByRole("button", {name, exact: true})
const switchOf = (name: string) => workbench.page.getByRole("switch", {name, exact: true})
const openPage = (name: string) => workbench.page.getByRole("tab", {name}).click()
/**
 * Notes that are open but not shown may have editors in the page as well, so only the visible one
 * is taken.
 */
const visibleEditor = () => workbench.page.locator(".qz-cmeditor >> visible=true")

/**
 * Reads the file anew at each call, so a poll sees what has been written in the meantime.
 */
async function stored(): Promise<Record<string, never>> {
  const text = await readFile(join(workbench.application.userData, "appConfig/settings.json"), "utf8")
  return JSON.parse(text)
}

it("acts on every open note at once, keeps the keyboard, and is still there after a restart", async () => {
  workbench = await startWorkbench({files: {"a.md": "- [x] ==a==", "b.md": "- [x] ==b=="}})
  const {page} = workbench
  await page.getByRole("tab", {name: "AI"}).click()
  await workbench.open("b.md")
  // b.md is opened first and then covered by a.md, so that the changes below also have to reach a
  // note that isn't in front.
  await workbench.open("a.md")
  await workbench.goToEnd()
  await button("Settings").click()
  await openPage("Editor")
  // The note behind the dialog stays in its mode.
  await page.keyboard.press("Control+Shift+3")
  await switchOf("Strike through completed tasks").click()
  await switchOf("Text highlighting").click()
  // The marks show up again once highlighting is off, and this happens while the dialog is still
  // open.
  await workbench.text.getByText("==a==").waitFor()
  // Applying a preference must not pull the focus from the switch into the editor.
  expect(await page.evaluate(() => document.activeElement?.ariaLabel)).toBe("Text highlighting")

  const server = page.getByRole("textbox", {name: "PlantUML server"})
  await server.fill("https://uml.exa")
  // The focus moves on within the dialog, so the address has to be stored without the dialog being
  // closed.
  await switchOf("Show hard break markers").focus()
  await expect
    .poll(async () => (await stored())["editor.preferences"])
    .toMatchObject({plantumlServer: "https://uml.exa"})

  await openPage("Application")
  await button("Edit whitelist").click()
  const words = page.getByRole("textbox", {name: "Spellcheck whitelist"})
  // This is valid JSON, but the number makes the list unacceptable, and the message has to say so.
  await words.fill('["folivant", 1]')
  await button("Save").click()
  await page.getByRole("alert").getByText("only strings").waitFor()
  // Spaces around a word are cut, and doubles and empty entries dropped: three entries become one.
  await words.fill('["folivant", " folivant ", ""]')
  await button("Save").click()
  await page.getByText("Whitelist saved", {exact: true}).waitFor()
  const whitelist = join(workbench.application.userData, "appConfig/spellcheck-whitelist.json")
  expect(JSON.parse(await readFile(whitelist, "utf8"))).toEqual(["folivant"])

  await page.getByRole("combobox", {name: "Language"}).click()
  await page.getByRole("option", {name: "中文"}).click()
  await page.getByRole("dialog", {name: "偏好设置"}).waitFor()
  // What the assistant's list shows as chosen speaks the language, too.
  await page.locator(".wb-select", {hasText: "阅读笔记"}).waitFor()
  // Closed at once, it is saved all the same.
  await page.keyboard.press("Escape")
  await expect.poll(async () => (await stored())["appearance.language"]).toBe("zh-CN")
  await workbench.open("b.md")
  await workbench.text.getByText("==b==").waitFor()
  // b.md was behind a.md when the switches were clicked, and it has to follow them all the same.
  expect(await visibleEditor().getAttribute("class")).not.toContain("qz-completed-strike")
  expect(await workbench.text.getAttribute("lang")).toBe("zh-CN")

  await workbench.quit()
  await workbench.start()
  // After the restart the marks of b.md are still visible and the button has its Chinese name, so
  // the open note, the highlighting and the language all came back from disk.
  await workbench.text.getByText("==b==").waitFor()
  await workbench.page.getByRole("button", {name: "设置"}).waitFor()
})

it("gives commands the keys that were pressed, and tells of one that is taken", async () => {
  workbench = await begin({"a.md": "word"})
  const {page} = workbench
  await workbench.open("a.md")
  await workbench.goToEnd()
  await button("Settings").click()
  await openPage("Keyboard shortcuts")
  // The click puts the focus into the command's field, which takes the next keys as its shortcut
  // instead of running them.
  const record = async (name: string, key: string) => {
    await page.getByRole("textbox", {name, exact: true}).click()
    await page.keyboard.press(key)
  }
  await record("Bold", "Control+i")
  await page.getByText("Duplicate shortcuts were not applied", {exact: true}).waitFor()
  // Another command has this key already, so both fields are marked, not just the one that was
  // changed.
  expect(await page.locator(".hotkey[aria-invalid=true]").count()).toBe(2)
  // Save belongs to the application and has no field among the commands, so the message has to
  // name it.
  await record("Bold", "Control+s")
  await page.getByText("also that of “Save”").waitFor()
  await record("Bold", "Control+Shift+Digit9")
  // Comparing the whole object also shows that neither of the two refused keys was stored. The key
  // is kept as 9, though Shift makes another sign of it.
  await expect
    .poll(async () => (await stored())["markdown.shortcuts"])
    .toEqual({"inline.bold": "Shift-Mod-9"})
  await page.keyboard.press("Escape")
  // The editor takes over the keys.
  await page.locator(".editor-area[aria-busy=false]").waitFor()
  // The double click selects the word, which the shortcut then wraps in the marks for bold.
  await workbench.text.getByText("word").dblclick()
  await page.keyboard.press("Control+Shift+Digit9")
  await page.keyboard.press("Control+s")
  await expect.poll(() => workbench.read("a.md")).toBe("**word**")
})

it("goes by what stands on the keys of a German keyboard", async () => {
  workbench = await begin({"a.md": "word"})
  const {page} = workbench
  // Playwright's keyboard goes by a US layout. Events sent through the DevTools protocol can state
  // the sign, the place and the key code separately.
  const session = await page.context().newCDPSession(page)
  // The protocol's modifiers are bits: Ctrl is 2 and Shift is 8, so both together are 10.
  const ctrlAndShift = 2 + 8
  async function press(key: string, code: string, windowsVirtualKeyCode: number) {
    const event = {key, code, windowsVirtualKeyCode, modifiers: ctrlAndShift}
    for (const type of ["rawKeyDown", "keyUp"] as const)
      await session.send("Input.dispatchKeyEvent", {type, ...event})
  }
  await workbench.open("a.md")
  await button("Settings").click()
  await openPage("Keyboard shortcuts")
  const bold = page.getByRole("textbox", {name: "Bold", exact: true})
  await bold.click()
  // Ü stands where a US keyboard has its opening bracket, but its key code is the one that the
  // semicolon has there. So the field shows Ü, while the stored key is Shift-Mod-;.
  await press("Ü", "BracketLeft", 186)
  await expect.poll(() => bold.inputValue()).toBe("Shift + Ctrl + Ü")
  await expect
    .poll(async () => (await stored())["markdown.shortcuts"])
    .toEqual({"inline.bold": "Shift-Mod-;"})
  await page.keyboard.press("Escape")
  await page.locator(".editor-area[aria-busy=false]").waitFor()
  await workbench.text.getByText("word").dblclick()
  // The same event that recorded the shortcut now has to run it in the editor.
  await press("Ü", "BracketLeft", 186)
  await page.keyboard.press("Control+s")
  await expect.poll(() => workbench.read("a.md")).toBe("**word**")
  // Elsewhere this sign comments.
  await press("/", "Digit7", 55)
  await page.keyboard.press("Control+s")
  // On a German keyboard the slash is Shift and 7. The shortcut goes by the 7 and makes a numbered
  // list, and the bold text stays.
  await expect.poll(() => workbench.read("a.md")).toBe("1. **word**")
})

it("offers everything in the menu by keys, and writes what is seen under another name", async () => {
  workbench = await begin({"a.md": "old"})
  const {page, application} = workbench
  async function saveAs(name: string) {
    await page.keyboard.press("F10")
    // Each key goes to whatever has the focus, so the next one has to wait until the menu item has
    // it.
    await page.getByRole("menuitem", {name: "File"}).and(page.locator(":focus")).waitFor()
    await page.keyboard.press("ArrowRight")
    await page.getByRole("menuitem", {name: "New window"}).and(page.locator(":focus")).waitFor()
    // End goes to the last item and ArrowUp to the one before it. An item added at the end of this
    // menu would make the keys choose another command.
    for (const key of ["End", "ArrowUp", "Enter"]) await page.keyboard.press(key)
    const dialog = await application.page("dialog.html")
    await dialog.getByRole("textbox", {name: "File name"}).fill(name)
    // The dialog may be gone before the key is up.
    await dialog.keyboard.press("Enter").catch(() => {})
  }
  await workbench.open("a.md")
  await workbench.goToEnd()
  await page.keyboard.type(" new")
  await saveAs("copy.md")
  // Until the copy exists, reading it fails; the empty text in its place lets the poll go on.
  await expect.poll(() => workbench.read("copy.md").catch(() => "")).toBe("old new")
  // The unsaved words go into the copy only, and the original keeps what it had on disk.
  expect(await workbench.read("a.md")).toBe("old")
  const inGbk = Buffer.from("c4e3bac3", "hex")
  await writeFile(workbench.path("gbk.md"), inGbk)
  await workbench.open("gbk.md")
  await workbench.goToEnd()
  await saveAs("same.md")
  // Equal bytes mean that the copy is written in the encoding of the note, not turned into UTF-8.
  await expect.poll(() => readFile(workbench.path("same.md")).catch(() => null)).toEqual(inGbk)

  // The focus has to be back in the editor after the dialog, before the next keys are sent.
  await page.locator(".cm-editor:focus-within").waitFor()
  await page.keyboard.press("F10")
  // The keys go to the last menu, open it and choose its last item.
  for (const key of ["End", "ArrowRight", "End", "Enter"]) await page.keyboard.press(key)
  await page.getByRole("dialog", {name: "About Folivant"}).getByText("v1.", {exact: false}).waitFor()
  await page.keyboard.press("Escape")
})

it("leaves nothing in memory when it is closed", async () => {
  workbench = await begin()
  const {page} = workbench
  const session = await page.context().newCDPSession(page)
  async function elementsAfter(times: number) {
    for (let time = 0; time < times; time++) {
      await button("Settings").click()
      await page.getByRole("dialog").waitFor()
      await page.keyboard.press("Escape")
      await page.getByRole("dialog").waitFor({state: "detached"})
    }
    // Collecting first leaves only those nodes in the count that something still holds.
    await session.send("HeapProfiler.collectGarbage")
    return (await session.send("Memory.getDOMCounters")).nodes
  }
  await page.getByRole("region", {name: "Assistant"}).waitFor() // the last part of the window to come
  // Two rounds come first, so that whatever the first opening keeps for good is already in the
  // number to compare with.
  const known = await elementsAfter(2)
  // Some are given back only with the next picture of the page.
  await expect.poll(() => elementsAfter(1)).toBeLessThanOrEqual(known)
})

it("acts in other windows, too, which keep the mode that they show", async () => {
  workbench = await begin({"a.md": "- [x] ==a==", "more/b.md": "- [x] ==b=="})
  const {page} = workbench
  const other = await workbench.openWindow(workbench.path("more"))
  await other.locator(".file-tree-row", {hasText: "b.md"}).click()
  // The locator asks for the WYSIWYG mode each time it is used, so finding the marks through it
  // later also proves that this window has kept its mode.
  const seen = other.locator(".markdown-wysiwyg .cm-content >> visible=true").first()
  await seen.getByText("b", {exact: true}).waitFor()

  await workbench.open("a.md")
  // This changes the mode of the first window only, before a preference is saved there and passed
  // on to the other.
  await page.keyboard.press("Control+Shift+3")
  await button("Settings").click()
  await openPage("Editor")
  await switchOf("Text highlighting").click()
  await seen.getByText("==b==").waitFor()
  await openPage("Application")
  await page.getByRole("combobox", {name: "Theme"}).click()
  await page.getByRole("option", {name: "GitHub Dark"}).click()
  await other.locator(".qz-cmeditor.qz-dark >> visible=true").waitFor()
})
