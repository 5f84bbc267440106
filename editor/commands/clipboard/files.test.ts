/*
 * Drives the editor in a real browser page with synthetic paste and drop events, then compares the
 * resulting text, in which "|" marks the caret or the ends of a selection. Storing a picture is
 * held open until a test names it, so typing, undoing, composing or deleting can happen while the
 * picture is still on its way. A test therefore shows a text, brings files, edits, finishes
 * storing and waits for the name to turn up before it compares. Linked files need no such release.
 */
import {beforeEach, expect, it} from "vitest"
import {page, show, text, useMenusPage} from "../../../testing/editor-page"

useMenusPage()

/** Pictures are stored when a test says so, by their names. */
const finishStoring = (name: string) =>
  page.evaluate(name => dispatchEvent(new CustomEvent("stored", {detail: name})), name)
beforeEach(() =>
  page.evaluate(() => {
    // The listener exists only once storing has been asked for, so a "stored" event sent earlier
    // is lost and the promise stays pending.
    window.host.storeImage = ({name}) =>
      new Promise(resolve =>
        addEventListener("stored", event => {
          // The space in the path is deliberate: `picture` expects it as %20 in the Markdown.
          if ((event as CustomEvent).detail === name) resolve({src: `my pictures/${name}`})
        }),
      )
  }),
)

/** Pastes files, or drops them at a place in the window. */
const bring = (names: string[], at?: {x: number; y: number}) =>
  page.evaluate(
    ([names, at]) => {
      const data = new DataTransfer()
      // Only names ending in .png get an image type, and it is this type, not the name, that
      // decides whether a file counts as a picture.
      for (const name of names)
        data.items.add(new File([name], name, {type: name.endsWith(".png") ? "image/png" : ""}))
      const options = {bubbles: true, cancelable: true}
      const target = at ? document.elementFromPoint(at.x, at.y)! : document.activeElement!
      return target.dispatchEvent(
        at
          ? new DragEvent("drop", {...options, clientX: at.x, clientY: at.y, dataTransfer: data})
          : new ClipboardEvent("paste", {...options, clipboardData: data}),
      )
    },
    [names, at] as const,
  )

const picture = (name: string) => `![${name}](my%20pictures/${name})`

it("puts pasted pictures where they were pasted, in their order, while the user writes on", async () => {
  await show("> one | two")
  await bring(["a.png"])
  await bring(["b.png"])
  await page.keyboard.type("three")
  // The later picture arrives first. Both places share one position, so their order of capture has
  // to keep a.png in front of b.png, and both in front of "three".
  await finishStoring("b.png")
  await page.waitForFunction(() => window.markedText().includes("b.png"))
  await finishStoring("a.png")
  await page.waitForFunction(() => window.markedText().includes("a.png"))
  expect(await text()).toBe(`> one ${picture("a.png")}${picture("b.png")}three| two`)
  // Each arrival is an undo step of its own, so this takes back a.png, the last to arrive, and
  // leaves b.png and the typing.
  await page.keyboard.press("Control+z")
  expect(await text()).toBe(`> one ${picture("b.png")}three| two`)
})

it("gives a picture a paragraph of its own when the user writes on below the last block", async () => {
  await show("end\n|")
  await bring(["a.png"])
  await page.keyboard.type("after")
  await finishStoring("a.png")
  await page.waitForFunction(() => window.markedText().includes("a.png"))
  expect(await text()).toBe(`end\n\n${picture("a.png")}\n\nafter|`)
})

it("puts pasted pictures into the source, too", async () => {
  const setMode = (mode: "visual" | "source") => page.evaluate(mode => window.editor.setMode(mode), mode)
  await show("one |")
  await setMode("source")
  await bring(["a.png"])
  await finishStoring("a.png")
  await page.waitForFunction(() => window.markedText().includes("a.png"))
  expect(await text()).toBe(`one ${picture("a.png")}|`)
  await setMode("visual")
})

it("waits for an input method, and for pictures before it hands the text over", async () => {
  await show("one |")
  await bring(["a.png"])
  const client = await page.context().newCDPSession(page)
  // Opens a composition without committing it; the picture that is finished next has to wait until
  // `insertText` ends it.
  await client.send("Input.imeSetComposition", {text: "ni", selectionStart: 2, selectionEnd: 2})
  await finishStoring("a.png")
  await client.send("Input.insertText", {text: "你"})
  await page.waitForFunction(() => window.markedText().includes("a.png"))
  expect(await text()).toBe(`one ${picture("a.png")}你|`)

  await bring(["b.png"])
  // Not awaited here: `prepare` waits for b.png, which is finished only afterwards, so awaiting it
  // at once would hang.
  const prepared = page.evaluate(async () => {
    const text = await window.editor.prepare()
    window.editor.resume()
    return text
  })
  await finishStoring("b.png")
  expect(await prepared).toContain(picture("b.png"))
})

it("says so when the place is gone", async () => {
  // A selection is needed here: a place counts as gone when its text has changed, which can't
  // happen to a bare caret.
  await show("|one| two")
  await bring(["a.png"])
  // Listens before the picture is finished, or the error could pass unheard.
  const message = page.evaluate(
    () =>
      new Promise(resolve =>
        document.addEventListener(
          "qz-editor-error",
          event => resolve((event as CustomEvent).detail.message),
          {
            once: true,
          },
        ),
      ),
  )
  await page.keyboard.press("Control+a")
  await page.keyboard.press("Delete")
  await finishStoring("a.png")
  expect(await message).toMatch(/Insert it again/)
  expect(await text()).toBe("|")
})

it("links dropped files in a quote and below the last line", async () => {
  await show("> one\n\n- two|")
  const box = (await page.locator(".qz-cmeditor").getByText("one").boundingBox())!
  // Just inside the right edge at mid-height, so that the drop lands behind "one".
  const place = {x: box.x + box.width - 1, y: box.y + box.height / 2}
  await bring(["a.pdf", "b.png"], place)
  await page.waitForFunction(() => window.markedText().includes("b.png"))
  expect(await text()).toBe("> one[a.pdf](a.pdf) [b.png](b.png)|\n\n- two")
  // Far below the last block, where a drop starts a new paragraph.
  await bring(["c.pdf"], {x: place.x, y: 700})
  await page.waitForFunction(() => window.markedText().includes("c.pdf"))
  expect((await text()).replace("|", "")).toBe(
    "> one[a.pdf](a.pdf) [b.png](b.png)\n\n- two\n\n[c.pdf](c.pdf)",
  )
})

it.each([
  ["| a | b |\n| --- | --- |\n| c | d |", "| c | d[e.pdf](e.pdf) |"],
  ["<table><tr><td>c</td><td>d</td></tr></table>", '<td>d<a href="e.pdf">e.pdf</a></td>'],
])("puts a dropped file into the cell under the pointer: %s", async (table, expected) => {
  // The bars of a table would mark the selection.
  await page.evaluate(table => window.editor.setContent(table), table)
  const box = (await page.getByText("d", {exact: true}).boundingBox())!
  await bring(["e.pdf"], {x: box.x + box.width - 2, y: box.y + box.height / 2})
  await expect.poll(text).toContain(expected)
})

it("puts a dropped file behind a link, not into its text", async () => {
  await show("one [two](two.md)\n\n|three")
  const box = (await page.locator(".qz-cmeditor").getByText("two").boundingBox())!
  // Beside the link in the blank rest of its line; the file must land behind the closing
  // parenthesis.
  await bring(["a.pdf"], {x: box.x + box.width + 40, y: box.y + box.height / 2})
  await page.waitForFunction(() => window.markedText().includes("a.pdf"))
  expect(await text()).toBe("one [two](two.md)[a.pdf](a.pdf)|\n\nthree")
})

it("stores a dropped picture that lies nowhere on the disk", async () => {
  // Dropped pictures are stored only when linking yields nothing.
  await page.evaluate(() => {
    window.host.linkFiles = async () => ""
  })
  await show("one|")
  const box = (await page.locator(".qz-cmeditor").getByText("one").boundingBox())!
  await bring(["a.png"], {x: box.x + 1, y: box.y + box.height / 2})
  await finishStoring("a.png")
  await page.waitForFunction(() => window.markedText().includes("a.png"))
  expect(await text()).toBe(`${picture("a.png")}|one`)
})
