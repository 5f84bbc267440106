/*
 * Holds what a simulated writer may do between two words, each act under a phrase that describes
 * it. An act gets the writer, through whom it works the page, and a source of random choices. The
 * writer's note is the one that is open, and the place is where the next word belongs: a note's
 * name, or "chat". An act that moves the keyboard elsewhere sets these itself or leaves it to goTo
 * and turnTo; one that touches neither counts on the keyboard being where it was.
 */
import type {Random} from "../random"
import type {Writer} from "./writer"

type Act = (writer: Writer, random: Random) => Promise<void>

/** What happens between two words. An act of the writer's that leads elsewhere says where the next word is to stand. */
export const acts: Record<string, Act> = {
  async "clicks into the text"(writer, {pick}) {
    await writer.goTo(pick(["First words", "Middle words", "Last words"]))
  },
  async "clicks a table's cell"(writer) {
    await writer.text.locator("td").first().click()
    // The writer may have been in the chat before; the click brings the keyboard back to the open
    // note.
    writer.place = writer.note
  },
  async "clicks a task's box"(writer, {below}) {
    await writer.text.locator("input[type=checkbox]").nth(below(2)).click()
  },
  async "clicks a note in the tree"(writer, {pick}) {
    const name = pick(writer.names)
    await writer.row(name).click()
    await writer.turnTo(name)
  },
  async "opens a note in the tree, and types at once"(writer, {pick}) {
    const name = pick(writer.names)
    await writer.row(name).dblclick()
    // Unlike the single click above, this waits for nothing: the next word is typed while the note
    // may still be opening, and is expected in it all the same.
    writer.place = writer.note = name
  },
  async "clicks a tab"(writer, {pick}) {
    const tabs = writer.page.locator('.tab[data-tab-path$=".md"]')
    const tab = pick([tabs.first(), tabs.last()])
    // The path is read before the click, and its last part is the note's name: "/folder/new1.md"
    // gives "new1.md".
    const path = (await tab.getAttribute("data-tab-path"))!
    await tab.click()
    await writer.turnTo(path.split("/").at(-1)!)
  },
  async "makes a note, and types at once"(writer) {
    // The count goes up before it is used, so no name comes twice; from 0 the first is "new1.md".
    const name = `new${++writer.made}.md`
    await writer.page.getByRole("button", {name: "New File"}).click()
    // Without the focus in this field, the name would be typed into whatever had the keyboard
    // before.
    await writer.page.locator(".draft-name:focus").waitFor()
    await writer.page.keyboard.press("Control+a")
    await writer.page.keyboard.type(name)
    await writer.page.keyboard.press("Enter")
    // Here too nothing waits for the new note to open.
    writer.place = writer.note = name
  },
  async "goes to the assistant"(writer) {
    await writer.page.getByRole("tab", {name: "AI"}).click()
    await writer.page.getByPlaceholder("Write a message").click()
    writer.place = "chat"
  },
  async "looks at the outline"(writer) {
    await writer.page.getByRole("tab", {name: "Outline"}).click()
    writer.place = writer.note
  },
  async "opens a menu and leaves it"({page}) {
    await page.locator(".brand").click()
    await page.getByRole("menu").first().waitFor()
    await page.keyboard.press("Escape")
  },
  async "opens the text's menu and leaves it"(writer) {
    await writer.text.getByText("Middle words").first().click({button: "right"})
    await writer.page.getByRole("menu").first().waitFor()
    await writer.page.keyboard.press("Escape")
    // While the menu is still there it could take the next key, and End would not reach the text.
    await writer.page.getByRole("menu").waitFor({state: "detached"})
    // The right click may have put the caret inside a word; from the end of the line the next word
    // doesn't split it.
    await writer.page.keyboard.press("End")
    writer.place = writer.note
  },
  async "opens the settings and leaves them"({page}) {
    await page.getByRole("button", {name: "Settings"}).click()
    await page.getByRole("dialog").waitFor()
    await page.keyboard.press("Escape")
    // The next word may follow at once, so the dialog has to be gone before the act ends.
    await page.getByRole("dialog").waitFor({state: "detached"})
  },
  async "finds something"(writer) {
    await writer.goTo("Last words")
    await writer.page.keyboard.press("Control+f")
    // Escape leaves the find bar, and End then drops the selection, which the next word would
    // otherwise replace.
    await writer.page.keyboard.type("words")
    // What was found is selected.
    for (const key of ["Escape", "End"]) await writer.page.keyboard.press(key)
  },
  async "looks at the source"({page, text}) {
    await page.keyboard.press("Control+Shift+3")
    // Each view has to appear before the next step, or the keys could arrive in the middle of a
    // switch.
    await page.locator(".markdown-source >> visible=true").waitFor()
    await page.keyboard.press("Control+Shift+1")
    await text.first().waitFor()
  },
  async "writes a formula at the end, and goes on below"(writer) {
    await writer.goTo("Last words")
    // Two dollar signs and Enter begin a formula, "x" is its content, and ArrowDown leaves it, so
    // that the next word lands below and not in the formula.
    for (const key of ["Control+End", "Enter", "$", "$", "Enter", "x", "ArrowDown"])
      await writer.page.keyboard.press(key)
  },
  async thinks({page}) {
    await page.waitForTimeout(1200)
  },
  async "another window renames the note"(writer) {
    await writer.renameElsewhere()
  },
  async "another program changes the note"(writer) {
    await writer.changeFile()
  },
  async "another program takes the note away for a moment"(writer, {below}) {
    await writer.takeFileAway(below(600))
  },
  async "the assistant proposes a change"(writer) {
    // The revision is read before the blocks and goes along as the base, which ties the proposal
    // to the text as it was at that moment. The note needs at least one block, or blocks[0].id
    // throws.
    const {documentId, revision: baseRevision} = (await writer.tool("workspace")).activeEditor
    const {blocks} = await writer.tool("list_blocks", {documentId})
    const edit = {type: "insertAfter", blockId: blocks[0].id, markdown: "Proposed."}
    await writer.tool("review_changes", {documentId, baseRevision, edits: [edit]})
  },
  async "the assistant shows a block"(writer) {
    const {documentId} = (await writer.tool("workspace")).activeEditor
    const {blocks} = await writer.tool("list_blocks", {documentId})
    await writer.tool("reveal_block", {documentId, blockId: blocks[0].id})
  },
  async "the assistant opens a file"(writer) {
    const {files} = await writer.tool("list_files", {query: "code"})
    // On a busy machine it answers before the text is there.
    await writer.tool("open_document", {fileId: files[0].id}).catch(error => {
      // Only this error is passed over, and the act then ends as if the file had opened; all
      // others fail it.
      if (!String(error).includes("EDITOR_UNAVAILABLE")) throw error
    })
  },
}
