/*
 * Drives the whole application through its window and checks how the Markdown view keeps text,
 * place, selection and focus while modes change, notes are left or the application restarts. In
 * the shortcuts, 1 shows the page, 3 its source and 2 both side by side. What the window offers to
 * other parts is reached through slots under global symbols, called inside the page. Most effects
 * arrive some frames later, so the tests ask again until an answer fits, and the order of key
 * presses and waits matters.
 */
import {expect, it} from "vitest"
import type {TextEditorContext} from "../../../packages/plugin-core"
import {shareWorkbench} from "../../../testing/shared-workbench"
import {startWorkbench, type Workbench} from "../../../testing/workbench"
import type {TextLocation} from "../../services"

/** Asks the window's navigators as the search panel does. */
const reveal = ({page}: Workbench, location: TextLocation) =>
  page.evaluate(async location => {
    const slots = globalThis as unknown as Record<symbol, Set<(location: TextLocation) => Promise<boolean>>>
    const answers: unknown[] = []
    // The navigators are asked one after the other, and a rejection becomes its code. An answer is
    // therefore true, false or a code such as "SEARCH_RESULT_STALE", and a refusal doesn't end the
    // test by itself.
    for (const navigate of slots[Symbol.for("folivant.text-navigation.v1")]!)
      answers.push(await navigate(location).catch(({code}) => code))
    return answers[0]
  }, location)

/** The headings that the window knows of. */
const outlines = ({page}: Workbench) =>
  page.evaluate(() => {
    interface Snapshots {
      snapshots: Map<string, {nodes: {label: string}[]}>
    }
    const slots = globalThis as unknown as Record<symbol, Snapshots>
    const {snapshots} = slots[Symbol.for("@qzlo/plugin-core/outline-registry")]!
    return [...snapshots.values()].flatMap(({nodes}) => nodes.map(({label}) => label))
  })

const begin = shareWorkbench({settings: {"editor.preferences": {splitScrollMode: "off"}}})

it("shows what a search has found, in the page and in its source", async () => {
  const text = `# One\r\n\r\n${"text\r\n\r\n".repeat(200)}found`
  const workbench = await begin({"a.md": text})
  const {page} = workbench
  // The two offsets differ by one for each line break before the word. With CRLF it begins at 9 +
  // 200 * 8 = 1609, with LF at 7 + 200 * 6 = 1207.
  const start = text.indexOf("found")
  const normalizedStart = text.replaceAll("\r\n", "\n").indexOf("found")
  const location = {
    path: workbench.path("a.md"),
    start,
    end: start + 5,
    normalizedStart,
    normalizedEnd: normalizedStart + 5,
  }
  await workbench.open("a.md")
  for (const mode of ["1", "3"]) {
    await page.keyboard.press(`Control+Shift+${mode}`)
    const match = page.locator(".qz-document-search-match >> visible=true").getByText("found")
    // The view that is being left shows it, too.
    await workbench.application.until(
      async () => (await reveal(workbench, location)) === true && (await match.isVisible()),
    )
  }
  // From here on the text is no longer the one that the location was taken from, so the same
  // request must be refused. A path that isn't open is answered with false instead, without an
  // error.
  await page.keyboard.type("\n# Two")
  await workbench.application.until(async () => (await reveal(workbench, location)) === "SEARCH_RESULT_STALE")
  expect(await reveal(workbench, {...location, path: workbench.path("b.md")})).toBe(false)
  await workbench.application.until(async () => (await outlines(workbench)).join() === "One,Two")
})

it("goes to what a search has found, also in a note that comes back as it was left before a restart", async () => {
  const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="100" height="600" />'
  const parts = Array.from({length: 30}, (_, number) => `![](tall.svg)\n\nPart ${number}`)
  const text = `found\n\n${parts.join("\n\n")}`
  // A workbench of its own, because the test quits the application and starts it again.
  const workbench = await startWorkbench({files: {"a.md": text, "b.md": "", "tall.svg": picture}})
  // Scrolls by the distance, waits a frame and answers the first "Part" line whose lower edge is
  // below the top of the scroller. With a distance of 0 it only looks.
  const partAtTop = (distance = 0) =>
    workbench.page
      .locator(".qz-cmeditor > .cm-scroller >> visible=true")
      .evaluate(async (scroller, distance) => {
        scroller.scrollBy(0, distance)
        await new Promise(requestAnimationFrame)
        const {top} = scroller.getBoundingClientRect()
        const parts = [...scroller.querySelectorAll(".cm-line")].filter(line =>
          /^Part/.test(line.textContent),
        )
        return parts.find(part => part.getBoundingClientRect().bottom > top)?.textContent
      }, distance)
  await workbench.open("a.md")
  // Steps of 200 are smaller than a loaded picture of 600, so the loop doesn't jump over Part 15,
  // which it would not meet again further down.
  while ((await partAtTop(200)) !== "Part 15");
  // Not at its edge, which moves while pictures come.
  await workbench.application.until(() =>
    workbench.text.evaluate(content =>
      [...content.querySelectorAll("img")].every(({className, height}) => className || height > 500),
    ),
  )
  const part = await partAtTop(200)
  const openPlugin = async () => {
    await workbench.page.getByRole("button", {name: "Plugin library"}).click()
    await workbench.page.getByText("Control board").first().click()
    await workbench.page.locator(".markdown-view").waitFor({state: "hidden"})
  }
  // The note is left in two ways before the restart: once its view is hidden by a plugin, once
  // another note takes its place. Both must bring back the same part at the top.
  for (const leave of [openPlugin, () => workbench.open("b.md")]) {
    await leave()
    await workbench.quit()
    await workbench.start()
    await workbench.open("a.md")
    await workbench.application.until(async () => (await partAtTop()) === part)
  }
  const location = {path: workbench.path("a.md"), start: 0, end: 5, normalizedStart: 0, normalizedEnd: 5}
  expect(await reveal(workbench, location)).toBe(true)
  // Looks again over ten frames, because the place restored from before could still pull the view
  // away from the match after the navigator has answered.
  for (let frames = 0; frames < 10; frames++) expect(await partAtTop()).toBe("Part 0")
})

/** A text that still comes to its place after a change of modes stops at the wheel, and at nothing that a script does. */
function scrollByWheel(scroller: Element, top: number) {
  scroller.dispatchEvent(new WheelEvent("wheel", {bubbles: true}))
  scroller.scrollTo(0, top)
}

it("keeps the place when the mode changes", async () => {
  // Much higher in the source than on the page.
  const links = (line: number) => " [link](another-note.md#heading)".repeat(line % 7 ? 0 : 40)
  const text = Array.from({length: 200}, (_, line) => `Line ${line}${links(line)}`).join("\n\n")
  const workbench = await begin({"a.md": text})
  const {page, application} = workbench
  await workbench.open("a.md")
  /** The number of the line at the top, and the distances to both ends. */
  const place = (half = "") =>
    page
      .locator(`${half} .cm-scroller >> visible=true`)
      .first()
      .evaluate(scroller => {
        const {top} = scroller.getBoundingClientRect()
        const lines = [...scroller.querySelectorAll(".cm-line")].filter(line => line.textContent)
        // A line of which no more than 12 pixels are left at the top doesn't count as the first.
        const first = lines.find(line => line.getBoundingClientRect().bottom > top + 12)
        const above = scroller.scrollTop
        return {
          line: Number.parseInt(first?.textContent?.slice(5) ?? "", 10),
          above,
          below: scroller.scrollHeight - scroller.clientHeight - above,
        }
      })
  type Place = Awaited<ReturnType<typeof place>>
  // Each place has its own measure: the very top stays at 0, the middle may be off by one line,
  // and 1e6 is cut to the greatest scroll position, so less than a pixel may remain below.
  const places: [scrollTop: number, isSame: (now: Place, line: number) => boolean][] = [
    [0, ({above}) => above === 0],
    [2000, (now, line) => Math.abs(now.line - line) <= 1],
    [1e6, ({below}) => below < 1],
  ]
  for (const [scrollTop, isSame] of places) {
    await page.locator(".cm-scroller >> visible=true").first().evaluate(scrollByWheel, scrollTop)
    // The editor draws new lines a frame after the scrolling.
    const {line} = await application.until(async () => {
      const now = await place()
      return now.line >= 0 && now
    })
    // Ends in mode 1 again, from which the next place starts.
    for (const mode of ["3", "1"]) {
      await page.keyboard.press(`Control+Shift+${mode}`)
      await page.waitForSelector(`${mode === "3" ? ".markdown-source" : ".markdown-wysiwyg"} >> visible=true`)
      await application.until(async () => isSame(await place(), line))
    }
  }

  // Beside its source, the page is what the user reads now.
  await page.keyboard.press("Control+Shift+2")
  const rendered = page.locator(".markdown-wysiwyg .cm-scroller >> visible=true").first()
  await page.locator(".markdown-source .cm-scroller >> visible=true").waitFor()
  await rendered.evaluate(scrollByWheel, 1000)
  const {line} = await application.until(async () => {
    const now = await place(".markdown-wysiwyg")
    return now.line > 0 && now.line < 100 && now
  })
  await page.keyboard.press("Control+Shift+3")
  await page.waitForSelector(".markdown-wysiwyg", {state: "hidden"})
  await application.until(async () => Math.abs((await place()).line - line) <= 1)
})

it("keeps what is selected when the mode changes, in cells too", async () => {
  const workbench = await begin({"a.md": "Some words\n\n| One | Two |\n| --- | --- |\n| three | four |\n"})
  const {page} = workbench
  await workbench.open("a.md")
  for (const word of ["words", "four"]) {
    await workbench.text.getByText(word).first().click()
    await page.keyboard.press("End")
    // Right after a click, a busy page may miss some.
    let selected = ""
    // Goes by what is really selected and not by the number of presses, since some may be lost. It
    // stops at two characters or more, such as "ds" of "words".
    while (selected.length < 2) {
      await page.keyboard.press("Shift+ArrowLeft")
      selected = await page.evaluate(() => getSelection()!.toString())
    }
    expect(word).toMatch(new RegExp(`${selected}$`))
    await page.keyboard.press("Control+Shift+3")
    await page.waitForFunction(text => getSelection()?.toString() === text, selected)
    await page.keyboard.press("Control+Shift+1")
    await page.waitForSelector(".markdown-source", {state: "hidden"})
    await page.locator(".markdown-wysiwyg .cm-content:focus").waitFor()
    // Typing replaces the selection only if it came back with the focus: "words" with "ds"
    // selected becomes "worX", and "four" with "ur" becomes "foX". The undo below restores the
    // text for the next word.
    await page.keyboard.type("X")
    await workbench.text
      .getByText(`${word.slice(0, -selected.length)}X`)
      .first()
      .waitFor()
    await page.keyboard.press("Control+z")
  }
})

it("keeps what is typed while the mode changes", async () => {
  const workbench = await begin({"a.md": "42"})
  const {page, application} = workbench
  await workbench.open("a.md")
  await workbench.goToEnd()
  for (const mode of ["2", "3", "1"]) {
    await page.keyboard.press(`Control+Shift+${mode}`)
    // Typed at once, without waiting for the new mode to appear, as that is the moment in which
    // letters could get lost.
    await page.keyboard.type("words")
  }
  // Three times five letters make 15. Digits and line breaks are dropped before counting, so
  // neither the "42" nor the place of the words matters.
  await application.until(async () => (await workbench.read("a.md")).replace(/[^a-z]/g, "").length === 15)
})

it("lets the assistant read the text and propose edits, in the page and in its source", async () => {
  const workbench = await begin({"a.md": "one\r\n\r\ntwo\r\n"})
  const {page, application, read} = workbench
  const propose = (text: string) =>
    page.evaluate(text => {
      interface Slot {
        provider(): TextEditorContext | undefined
      }
      const slots = globalThis as unknown as Record<symbol, Slot>
      const context = slots[Symbol.for("@qzlo/plugin-core/text-editor-context")]!.provider()
      // Nothing is proposed while there is no text context; the caller asks again until the
      // selected text comes back.
      if (!context) return undefined
      const {documentId, revision} = context.getDocumentInfo()
      const selection = context.getSelection()
      const edits = [{type: "replaceSelection", selectionId: selection.selectionId, text}]
      context.reviewChanges({documentId, baseRevision: revision, edits})
      return selection.text
    }, text)
  await workbench.open("a.md")
  // The second round builds on the first: "two" becomes "2" in the page, then "2" becomes "II" in
  // the source. The file keeps its CRLF line breaks both times.
  for (const [mode, text, result] of [
    ["1", "two", "one\r\n\r\n2\r\n"],
    ["3", "2", "one\r\n\r\nII\r\n"],
  ]) {
    await page.keyboard.press(`Control+Shift+${mode}`)
    await page.waitForSelector(".markdown-wysiwyg", {state: mode === "1" ? "visible" : "hidden"})
    await page.locator(".cm-line >> visible=true").getByText(text!, {exact: true}).dblclick()
    expect(await application.until(() => propose(mode === "1" ? "2" : "II"))).toBe(text)
    await page.keyboard.press("Alt+Enter")
    await page.locator("[data-action=accept]:focus").press("Enter")
    await application.until(async () => (await read("a.md")) === result)
    expect(await page.locator(".qz-review-widget").count()).toBe(0)
  }
  await page.locator(".cm-content >> visible=true").first().focus()
  await page.keyboard.press("Control+z")
  // One undo takes back the second accepted edit alone, so "2" returns and not "two".
  await application.until(async () => (await read("a.md")) === "one\r\n\r\n2\r\n")
})

it("leaves the keyboard in the text when its scroll bar is dragged", async () => {
  const workbench = await begin({"a.md": `word\n\n${"text\n\n".repeat(100)}`})
  const {page, text} = workbench
  await workbench.open("a.md")
  await text.getByText("word").click()
  await page.keyboard.press("End")
  const scroller = page.locator(".cm-scroller >> visible=true")
  const {x, y, width} = (await scroller.boundingBox())!
  // Four pixels inside the right edge, the pointer is on the scroll bar and not on the text. The
  // check for a scroll position above 0 proves that the drag took hold.
  await page.mouse.move(x + width - 4, y + 10)
  await page.mouse.down()
  await page.mouse.move(x + width - 4, y + 200)
  await page.mouse.up()
  await expect.poll(() => scroller.evaluate(({scrollTop}) => scrollTop)).toBeGreaterThan(0)
  // No click comes before this key. The "s" completes "words" only if focus and caret stayed at
  // the end of "word" during the drag.
  await page.keyboard.type("s")
  await text.getByText("words", {exact: true}).waitFor()
})
