/*
 * Drives the file tree of a workbench through clicks and keys, and checks the outcome on the page
 * and in the folder on disk. The tests cover making, naming, deleting and moving entries, and
 * where the keyboard goes meanwhile. Within a test, steps build on the caret, the chosen row and
 * the clipboard that earlier ones left, so they can't be reordered freely. Waits for a row or a
 * text stand between them, because the tree and the editor change asynchronously.
 */
import {readdir, rename, rm, writeFile} from "node:fs/promises"
import {join} from "node:path"
import {expect, it} from "vitest"
import {expectReports} from "../../../testing/page-reports"
import {shareWorkbench} from "../../../testing/shared-workbench"
import {startWorkbench} from "../../../testing/workbench"

const begin = shareWorkbench()

it("names files with the keyboard alone, and gives it to a new note", async () => {
  expectReports(/^draft submit failed/)
  const workbench = await begin({"a.md": "a", "c.md": "c"})
  const {page} = workbench
  await page.focus(".file-tree")
  await page.keyboard.press("ArrowDown")
  await page.keyboard.press("ContextMenu")
  const newFile = page.getByRole("menuitem", {name: "New File"}).and(page.locator(":focus"))
  await expect.poll(async () => (await newFile.boundingBox())?.y).toBeGreaterThan(0)
  // New File has the focus, so two steps down reach the entry that opens the Rename field.
  for (const key of ["ArrowDown", "ArrowDown", "Enter"]) await page.keyboard.press(key)
  await page.getByRole("textbox", {name: "Rename"}).fill("B.md")
  await page.keyboard.press("Enter")
  await page.waitForSelector('.file-tree-row[data-file-path$="/B.md"]')
  await page.keyboard.press("F2")
  // A change of case alone is a rename too: submitRename compares the names exactly.
  await page.getByRole("textbox", {name: "Rename"}).fill("b.md")
  await page.keyboard.press("Enter")
  await page.waitForSelector('.file-tree-row[data-file-path$="/b.md"]')
  expect(await readdir(workbench.notes)).toContain("b.md")

  // A name that is taken can be mended.
  await page.waitForSelector(".draft-name", {state: "detached"})
  await page.keyboard.press("F2")
  // "c" has no dot, so it gets the old ending and meets c.md. The field stays open after the
  // refusal, and "d" typed behind it makes "cd.md".
  await page.getByRole("textbox", {name: "Rename"}).fill("c")
  await page.keyboard.press("Enter")
  await page.getByText("A file or folder with this name exists already.", {exact: true}).waitFor()
  await page.locator(".draft-name:focus").waitFor()
  await page.keyboard.type("d")
  await page.keyboard.press("Enter")
  await page.waitForSelector('.file-tree-row[data-file-path$="/cd.md"]')

  await workbench.open("c.md")
  await page.getByRole("button", {name: "New File"}).click()
  await page.keyboard.press("Enter")
  // At once: the note doesn't show yet.
  await page.keyboard.type("first words")
  await workbench.text.getByText("first words", {exact: true}).waitFor()
  // c.md was the open note when New File was clicked, so words that went astray would have landed
  // there.
  expect(await workbench.read("c.md")).toBe("c")
})

it("leaves the keyboard in the tree until the user goes into the text", async () => {
  const workbench = await begin({"a.md": "alpha", "b.md": "beta", "sub/c.md": "c"})
  const {page} = workbench
  const row = (name: string) => page.locator(`.file-tree-row[data-file-path$="/${name}"]`)
  const isInText = () => page.waitForFunction(() => document.activeElement?.closest(".cm-editor"))
  await workbench.open("a.md")
  await workbench.goToEnd()
  await page.keyboard.type(" one")
  await workbench.open("b.md")
  await row("a.md").click()
  await page.keyboard.press("F2")
  // The text of a.md appears while the name field is open and must not take the keyboard from it:
  // the next keys are the new name.
  await workbench.text.getByText("alpha one").waitFor()
  // The ending stays, and what follows a dot is not always one.
  await page.keyboard.type("Plan 1.2")
  await page.keyboard.press("Enter")
  await row("Plan 1.2.md").waitFor()
  // After the rename the keys go to the text again, with the caret still behind "one".
  await page.keyboard.type("X")
  await workbench.text.getByText("alpha oneX", {exact: true}).waitFor()
  await row("b.md").click()
  await workbench.text.getByText("beta").dblclick()
  await page.keyboard.press("Control+c")
  // This puts the caret of b.md before "beta", which the X typed further down relies on.
  await page.keyboard.press("Home")
  await row("Plan 1.2.md").click()
  // Undo has to act on the note that was just chosen, and takes back the X alone.
  await page.keyboard.press("Control+z")
  await workbench.text.getByText("alpha one", {exact: true}).waitFor()
  await row("b.md").click()
  await row("Plan 1.2.md").click()
  await page.keyboard.press("Control+v")
  await workbench.text.getByText("alpha onebeta", {exact: true}).waitFor()
  await row("b.md").click()
  await page.getByRole("button", {name: "Toggle Secondary Side Bar"}).click()
  await page.keyboard.type("X")
  await workbench.text.getByText("Xbeta", {exact: true}).waitFor()
  // A double click moves the focus into the text itself; the caret is still behind the X, so Y
  // follows it.
  await row("b.md").dblclick()
  await isInText()
  await page.keyboard.type("Y")
  await workbench.text.getByText("XYbeta", {exact: true}).waitFor()

  await row("sub").click()
  await row("c.md").click()
  for (const name of ["first", "second"]) {
    await page.getByRole("button", {name: "New File"}).click()
    // Selects the whole name with its ending, so "first" is typed without one and gets ".md" back
    // on submit.
    await page.keyboard.press("Control+a")
    await page.keyboard.type(name)
    await page.keyboard.press("Enter")
    await row(`sub/${name}.md`).waitFor()
    await isInText()
  }
  expect((await readdir(workbench.path("sub"))).sort()).toEqual(["c.md", "first.md", "second.md"])
})

it("deletes into the desktop's trash, and asks where there is none", async () => {
  const workbench = await begin({"a.md": "a", "Plans/[x].md": "plan", "Plans/old/y.md": "y"})
  const {page, home, application} = workbench
  const trash = join(home, ".local/share/Trash")
  const remove = async (name: string) => {
    await page.click(`.file-tree-row[data-file-path$="/${name}"]`, {button: "right"})
    await page.getByRole("menuitem", {name: "Delete"}).click()
  }
  await workbench.open("a.md")
  await workbench.goToEnd()
  await page.keyboard.type(" and more")
  await remove("a.md")
  await page.getByText("a.md is in the trash", {exact: true}).waitFor()
  // Nothing else has been deleted yet, so the first entry is the note.
  const [note] = await readdir(join(trash, "files"))
  await rename(join(trash, "files", note!), workbench.path("a.md"))
  await workbench.open("a.md")
  // The words typed just before the deletion came back with the file, so they were saved before it
  // went into the trash.
  await workbench.text.getByText("a and more", {exact: true}).waitFor()

  await rm(trash, {recursive: true})
  // A plain file where the trash folder belongs makes trashing fail, which leads to the question.
  await writeFile(trash, "")
  for (const answer of ["Cancel", "Delete for good"]) {
    await remove("Plans")
    const question = await application.page("dialog.html")
    // The count reaches into subfolders: "[x].md" and "old/y.md" make two.
    await question.getByText(/Plans.* with 2 files/).waitFor()
    await application.answerDialog(answer)
    // Cancel must leave the folder alone; the second round needs it to ask again.
    if (answer === "Cancel") expect(await readdir(workbench.notes)).toContain("Plans")
  }
  await page.locator('.file-tree-row[data-file-path$="/Plans"]').waitFor({state: "detached"})
  expect(await readdir(workbench.notes)).not.toContain("Plans")
})

it("makes and names files only where and when it was asked to", async () => {
  expectReports(/^draft submit failed/)
  const workbench = await begin({"a.md": "a", "b.md": "b", "Old/c.md": "c"})
  const {page} = workbench
  // The second click must not add another draft: newDraft answers nothing while one of the same
  // kind waits in that folder. With two fields the locator would be ambiguous and fill would fail.
  await page.getByRole("button", {name: "New File"}).dblclick()
  const field = page.getByRole("textbox", {name: "File Name"})
  await field.fill("../outside.md")
  await page.keyboard.press("Enter")
  await page.getByText("cannot be the name").first().waitFor()
  // A refused name leaves the draft open, so it has to be given up by hand.
  await page.keyboard.press("Escape")
  await field.waitFor({state: "detached"})
  expect(await readdir(workbench.home)).not.toContain("outside.md")

  // Whoever wanted a folder gets no file as well.
  await page.getByRole("button", {name: "New File"}).click()
  await field.and(page.locator(":focus")).waitFor()
  await page.getByRole("button", {name: "New Folder"}).click()
  await page.getByRole("textbox", {name: "Folder Name"}).and(page.locator(":focus")).waitFor()
  await page.keyboard.type("Made")
  await page.keyboard.press("Enter")
  await page.locator('.file-tree-row[data-file-path$="/Made"]').waitFor()
  // The whole list is compared, so a stray untitled file would show up here.
  expect(await readdir(workbench.notes)).toEqual([".folivant", "Made", "Old", "a.md", "b.md"])
  await rm(workbench.path("Made"), {recursive: true})

  // The folder of the last choice is gone.
  await page.click('.file-tree-row[data-file-path$="/Old"]')
  await rm(workbench.path("Old"), {recursive: true})
  await page.locator('.file-tree-row[data-file-path$="/Old"]').waitFor({state: "detached"})
  // folderFor climbs from the missing folder to the closest one that the tree still has, here the
  // root, so the field opens all the same.
  await page.getByRole("button", {name: "New File"}).click()
  await field.press("Escape")

  // The other window has a note of that name open.
  const other = await workbench.openWindow(workbench.notes)
  await other.click('.file-tree-row[data-file-path$="/a.md"]')
  await other.waitForSelector('.tab.active[data-tab-path$="/a.md"]')
  await page.click('.file-tree-row[data-file-path$="/b.md"]')
  await page.keyboard.press("F2")
  await page.getByRole("textbox", {name: "Rename"}).fill("a.md")
  await page.keyboard.press("Enter")
  await page.getByText("Destination already exists").first().waitFor()
  // Both notes must remain: the refused move neither replaces a.md nor loses b.md.
  expect(await readdir(workbench.notes)).toEqual([".folivant", "a.md", "b.md"])
})

it("keeps what is named in view, wherever its name has its place", async () => {
  // Folders "10" to "69", each with one file, make the tree long enough for places to matter.
  const names = Array.from({length: 60}, (_, index) => [`${index + 10}/in.md`, ""])
  const workbench = await begin({"a.md": ""})
  const {page} = workbench
  await workbench.write(Object.fromEntries(names))
  // Gives a falsy answer while the row has no box, so polling goes on; one pixel of tolerance
  // absorbs rounding.
  const isInView = async (name: string) => {
    const row = await page.locator(`.file-tree-row[data-file-path$="/${name}"]`).boundingBox()
    const tree = await page.locator(".file-tree").boundingBox()
    return row && tree && row.y >= tree.y - 1 && row.y + row.height <= tree.y + tree.height + 1
  }
  await page.click('.file-tree-row[data-file-path$="/10"]', {button: "right"})
  await page.getByRole("menuitem", {name: "Rename"}).click()
  await page.getByRole("textbox", {name: "Rename"}).fill("Last")
  await page.keyboard.press("Enter")
  await expect.poll(() => isInView("Last")).toBe(true)
  // Leaves the end of the list, so that the next name has to be brought into view from elsewhere.
  await page.keyboard.press("Home")
  await page.getByRole("button", {name: "New Folder"}).click()
  await page.getByRole("textbox", {name: "Folder Name"}).fill("40 and more")
  await page.keyboard.press("Enter")
  await expect.poll(() => isInView("40 and more")).toBe(true)
})

it("settles unsaved text of another window before it moves the file", async () => {
  const patient = {"editor.preferences": {autoSave: true, autoSaveInterval: 3600}}
  // Starts a workbench of its own instead of the shared one, since it needs its own preferences.
  const workbench = await startWorkbench({files: {"a.md": "a"}, settings: patient})
  const {page} = workbench
  const other = await workbench.openWindow(workbench.notes)
  await other.click('.file-tree-row[data-file-path$="/a.md"]')
  await other.locator(".markdown-wysiwyg .cm-line >> text=a >> visible=true").first().click()
  await other.keyboard.press("End")
  // These words are in the editor of the other window when this one renames the file.
  await other.keyboard.type(" typed")
  await page.click('.file-tree-row[data-file-path$="/a.md"]')
  await page.keyboard.press("F2")
  await page.getByRole("textbox", {name: "Rename"}).fill("b.md")
  await page.keyboard.press("Enter")
  // Had the file moved first, the typed words could be missing here or be written to the old path.
  await workbench.holds("b.md", "a typed")
  await other.waitForSelector('.tab.active[data-tab-path$="/b.md"]')
})
