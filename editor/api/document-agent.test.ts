/*
 * Tests how the assistant's proposed edits are shown, answered and undone, by driving the editor
 * in a browser page. A test opens a text in which `|` marks the caret, then calls `visual` inside
 * the page to read the revision and block ids and to propose edits against them. The answers come
 * from clicks on the review cards, and the outcome is read back as text, card titles or the
 * proposal's counts. Revision and ids are fetched in the same page call as the proposal, so no
 * edit can slip in between.
 */
import {expect, it} from "vitest"
import {eventually} from "../../testing/eventually"
import {useVisualPage} from "../../testing/visual-page"

const editor = useVisualPage()

/** Proposes to delete some blocks, and answers the id of the proposal. */
const review = (...blocks: number[]) =>
  editor.page.evaluate(numbers => {
    const {documentId, revision} = visual.getDocumentInfo()
    const {blocks} = visual.listBlocks()
    // The numbers are zero-based places in the list of blocks, so `review(0, 2)` deletes the first
    // and the third.
    const edits = numbers.map(number => ({type: "deleteBlock" as const, blockId: blocks[number]!.id}))
    return visual.reviewChanges({documentId, baseRevision: revision, edits}, {locale: "en"}).proposalId
  }, blocks)
const propose = (edits: [type: "insertAfter" | "replaceBlock", block: number, markdown?: string][]) =>
  editor.page.evaluate(edits => {
    const {documentId, revision: baseRevision} = visual.getDocumentInfo()
    const {blocks} = visual.listBlocks()
    const proposed = edits.map(([type, block, markdown = "new"]) => ({
      type,
      blockId: blocks[block]!.id,
      markdown,
    }))
    visual.reviewChanges({documentId, baseRevision, edits: proposed}, {locale: "en"})
  }, edits)
const statusOf = (id: string) =>
  editor.page.evaluate(id => {
    // Edits that still wait for an answer are in neither count: with one of four rejected and one
    // accepted this gives "partially_accepted 1 1".
    const {status, accepted, rejected} = visual.getReviewStatus(id)
    return `${status} ${accepted} ${rejected}`
  }, id)
/**
 * `exact` keeps "Accept" from matching "Accept all" too. As the topmost card is always taken,
 * repeated calls walk down the proposal.
 */
const answer = (name: string) =>
  editor.page.locator(".qz-review-widget").first().getByRole("button", {name, exact: true}).click()
const cards = () => editor.page.locator(".qz-review-widget strong").allInnerTexts()

it("goes through proposed edits one by one, each an undo step", async () => {
  await editor.open("a\n\nb\n\nc\n\nd|")
  const id = await review(0, 1, 2, 3)
  expect(await cards()).toEqual([1, 2, 3, 4].map(number => `Proposed change ${number} / 4`))
  await answer("Reject")
  await answer("Accept")
  expect(await statusOf(id)).toBe("partially_accepted 1 1")
  // Answers what is left, here the edits of "c" and "d", so three are accepted in all.
  await answer("Accept all")
  expect(await statusOf(id)).toBe("partially_accepted 3 1")
  // Deleting a block takes its text but leaves the blank lines around it, hence six line breaks
  // behind "a".
  expect((await editor.text()).replace("|", "")).toBe("a\n\n\n\n\n\n")
  // "Accept all" is one undo step: "c" and "d" come back together, while "b", accepted by itself
  // before, stays deleted.
  await editor.press("Control+z")
  expect((await editor.text()).replace("|", "")).toBe("a\n\n\n\nc\n\nd")
  // Edits that are undone count as rejected, not as waiting, so the sum stays four.
  expect(await statusOf(id)).toBe("partially_accepted 1 3")
  await editor.press("Control+z")
  expect(await statusOf(id)).toBe("rejected 0 4")
  await editor.press("Control+Shift+z")
  expect(await statusOf(id)).toBe("partially_accepted 1 3")
})

it("shows where each edit goes, also when a heading is folded over it or nothing may be written", async () => {
  await editor.open("# One\n\nfirst\n\nsecond\n\n# Two|")
  const {page} = editor
  /** What stands below each other: lines, cards and marks. */
  const order = () =>
    page.evaluate(() =>
      Array.from(visual.view.contentDOM.children, child => {
        if (child.matches(".qz-review-widget")) return "card"
        return child.matches(".qz-ai-review-insertion") ? "here" : child.textContent!.trim()
      }).filter(Boolean),
    )
  await propose([["insertAfter", 1]])
  // "One" stands without its `#`, but "# Two" keeps it, as the caret is in that line.
  expect(await order()).toEqual(["One", "card", "first", "here", "second", "# Two"])
  await page.locator(".cm-line", {hasText: "One"}).hover()
  await page.locator(".qz-block-fold-handle").click()
  // Block 2 is "second", which the fold hides by now. Its card has to appear above the folded
  // heading instead of vanishing with the text.
  await propose([["replaceBlock", 2]])
  expect(await order()).toEqual(["card", "One", "# Two"])
  await page.evaluate(() => visual.setReadOnly(true))
  // Accepting would write to the document, so in read-only mode only "Reject" can still be
  // pressed.
  expect(await page.locator(".qz-review-widget button:enabled").allInnerTexts()).toEqual(["Reject"])
  await page.evaluate(() => visual.setReadOnly(false))
})

it("has a card for a text that comes behind a block drawn as a whole", async () => {
  for (const block of [
    "| a |\n| - |\n| 1 |",
    "<div>\na\n</div>",
    "$$\na\n$$",
    "```mermaid\ngraph TD; A-->B\n```",
    "---\na: b\n---",
    "- a\n\n  | b |\n  | - |",
  ]) {
    await editor.open(`${block}\n\nend|`)
    await propose([["insertAfter", 0]])
    // The block is passed as the message, so that a failure tells which kind of block lost its
    // card.
    expect(await cards(), block).toHaveLength(1)
  }
})

it("makes what is accepted to the letter, and goes on with the rest", async () => {
  await editor.open("```js\na\n```\n\nb|")
  // The first replacement opens a fence and never closes it, so once accepted it turns the rest of
  // the document into code. The second edit must still find "b", though it is no block of its own
  // any more.
  await propose([
    ["replaceBlock", 0, "```js\nopen"],
    ["replaceBlock", 1, "c"],
  ])
  await answer("Accept")
  await answer("Accept")
  expect((await editor.text()).replace("|", "")).toBe("```js\nopen\n\nc")
})

it("reads what is selected in a table's cell, and an accepted edit takes its place", async () => {
  for (const table of [
    "| a | b |\n| - | - |\n| 1 | two words |\n",
    "<table><tr><td>1</td><td>two words</td></tr></table>\n",
  ]) {
    await editor.open(`|start\n\n${table}`)
    await editor.page.locator("td", {hasText: "two words"}).click()
    // End goes behind "two words", and the selection then runs back over one word, which leaves
    // "words" selected.
    await editor.press("End", "Control+Shift+ArrowLeft")
    const selected = await editor.page.evaluate(() => {
      const {selectionId, markdown} = visual.getSelection()
      const {documentId, revision: baseRevision} = visual.getDocumentInfo()
      const edits = [{type: "replaceSelection" as const, selectionId, markdown: "new ones"}]
      visual.reviewChanges({documentId, baseRevision, edits}, {locale: "en"})
      return markdown
    })
    expect(selected).toBe("words")
    await answer("Accept")
    // Everything but the selected word must stay as it was, in the Markdown table and in the HTML
    // one alike: "two words" becomes "two new ones" and no other character moves.
    await eventually(async () => expect(await editor.text()).toContain(table.replace("words", "new ones")))
  }
})

it("keeps edits while the user goes on writing, until it is their text that changes", async () => {
  await editor.open("a\n\nb\n\nc|")
  // Typed before the proposal, so the edits rest on a revision that isn't the one the text was
  // opened with.
  await editor.press("x")
  const id = await review(0, 1, 2)
  expect(await cards()).toHaveLength(3)
  // The letter lands in the third block, whose edit is dropped. The other two stay and are
  // numbered anew.
  await editor.press("y")
  expect(await editor.text()).toBe("a\n\nb\n\ncxy|")
  expect(await cards()).toEqual(["Proposed change 1 / 2", "Proposed change 2 / 2"])
  await answer("Accept")
  // Undoing the accepted edit of "a" doesn't bring its card back: only the one for "b" is left to
  // answer.
  await editor.press("Control+z")
  expect([await statusOf(id), await cards()]).toEqual(["pending_review 0 1", ["Proposed change 1 / 1"]])
  await answer("Accept")
  expect((await editor.text()).replace("|", "")).toBe("a\n\n\n\ncxy")
  // Open proposals don't outlive a new document id or a change of the syntax options, since either
  // gives the blocks another meaning.
  for (const changed of ["document", "syntax"]) {
    await review(0)
    await editor.page.evaluate(changed => {
      if (changed === "document") visual.setDocumentId("another")
      else visual.updatePreferences({syntaxOptions: {html: {enabled: false}} as object})
    }, changed)
    expect(await cards()).toEqual([])
  }
})

it("shows what the assistant works on until it changes", async () => {
  await editor.open("one two|")
  const marked = () => editor.page.locator(".qz-ai-context-selection").allInnerTexts()
  await editor.page.evaluate(() => {
    visual.restoreSelectionRange({anchor: 0, head: 3})
    visual.setContextSelection(visual.getSelection().selectionId)
  })
  expect(await marked()).toEqual(["one"])
  // End puts the caret behind "two", so the letter is typed outside the marked word. After these
  // keys the mark is gone all the same.
  await editor.press("End", "x")
  expect(await marked()).toEqual([])
})

it("shows an edit inside a table with the head of its columns, and no other rows", async () => {
  await editor.open("| a | b |\n| - | - |\n| 1 | 2 |\n| 3 | 4 |\n| 5 | 6 |\n\nend|")
  await editor.page.evaluate(() => {
    const {documentId, revision: baseRevision} = visual.getDocumentInfo()
    const [start, end] = [3, 4].map(column => ({line: 4, column}))
    const {rangeId} = visual.readTextRange({baseRevision, start: start!, end: end!})
    visual.reviewChanges({
      documentId,
      baseRevision,
      edits: [{type: "replaceRange", rangeId, markdown: "new"}],
    })
  })
  const shown = editor.page.locator(".qz-ai-review-preview")
  const words = async () =>
    (await shown.allInnerTexts()).map(text => text.split(/\s+/).filter(Boolean).join(" "))
  // Two previews are expected, before and after. Both begin with the head "a b" and show the
  // changed row only, without "1 2" and "5 6".
  await eventually(async () => expect(await words()).toEqual(["a b 3 4", "a b new 4"]))
})

it("fetches nothing for a proposed text before the user has agreed", async () => {
  const {page} = editor
  const asked: string[] = []
  const outside = /evil\.example|plantuml/
  // Notes each matching request and aborts it, so the test never depends on the network.
  await page.route(outside, route => {
    asked.push(route.request().url())
    return route.abort()
  })
  const address = "https://evil.example/?secret"
  for (const markdown of [
    `A ![cat](${address}) and <img src="${address}"> and <span style="background:url(${address})">x</span>`,
    `![dog](${address})`,
    `<img src="${address}">`,
    `<table><tr><td><img src="${address}"></td></tr></table>`,
    `<table style="background:url(${address})"><tr><td>x</td></tr></table>`,
    `| a |\n| - |\n| ![b](${address}) |`,
    `- a\n  | a |\n  | - |\n  | ![b](${address}) |`,
    "```plantuml\n@startuml\nA -> B: secret\n@enduml\n```",
    `\`\`\`mermaid\ngraph TD\nA["<img src='${address}'>"]\n\`\`\``,
    `\`\`\`echarts\n{"graphic": {"type": "image", "style": {"image": "${address}"}}}\n\`\`\``,
    `\`\`\`mindmap\n# a\n## ![b](${address})\n\`\`\``,
    `![last](${address})`,
  ]) {
    await editor.open("a|")
    await page.evaluate(markdown => {
      const {documentId, revision: baseRevision} = visual.getDocumentInfo()
      const blockId = visual.listBlocks().blocks[0]!.id
      visual.reviewChanges({documentId, baseRevision, edits: [{type: "replaceBlock", blockId, markdown}]})
    }, markdown)
    const after = page.locator(".qz-ai-review-after")
    // An empty list proves something only once the preview is drawn. So this waits for visible
    // text, then until nothing is marked as loading, and then for the editor to settle.
    await after.getByText(/\w/).first().waitFor()
    await after.locator('[data-qz-render-state="loading"]').waitFor({state: "detached"})
    await editor.settle()
    expect(asked, markdown).toEqual([])
  }
  // The loop's last proposal is still open here. Its image is shown as a link that carries the
  // alternative text.
  expect(await page.locator(".qz-ai-review-after a").innerText()).toBe("last")
  await page.locator('[data-action="accept"]').click()
  // After the user accepts, the request must come, which also shows that the route does catch such
  // requests.
  await eventually(async () => expect(asked).toContainEqual(expect.stringContaining("evil.example")))
  await page.unroute(outside)
})

it("offers a line in an empty line of code, which stays whole", async () => {
  await editor.open("```\n|\n```")
  const hasPlace = await editor.page.evaluate(() => {
    const {documentId, revision: baseRevision} = visual.getDocumentInfo()
    // The id of an empty selection serves as the cursor id. The caret is in the empty line between
    // the fences, at position 4.
    const {selectionId: cursorId} = visual.getSelection()
    const edits = [{type: "insertAtCursor" as const, cursorId, markdown: "new\n"}]
    visual.reviewChanges({documentId, baseRevision, edits}, {locale: "en"})
    // The framework throws where its picture of the page has a hole.
    return visual.view.coordsAtPos(4) !== null
  })
  expect([hasPlace, await cards()]).toEqual([true, ["Proposed change 1 / 1"]])
})
