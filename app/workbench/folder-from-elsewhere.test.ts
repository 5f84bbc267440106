/*
 * Opens a prepared folder, with links and references that lead out of it, in a second window and
 * checks what the application reads, shows, exports and requests. All tests share one workbench
 * and run in order: `README.md`, opened in the picture test, stays the active tab for the link and
 * export tests. `foreignRequests` fills up along the way and is judged in the last test.
 */
import {lstat, readdir, readFile} from "node:fs/promises"
import {join} from "node:path"
import {unzipSync} from "fflate"
import type {Page} from "playwright-core"
import {beforeAll, expect, it} from "vitest"
import {type FilePath, toFilePath} from "../../packages/core"
import {secret, writeFolderFromElsewhere} from "../../testing/folder-from-elsewhere"
import {startWorkbench, type Workbench} from "../../testing/workbench"

let workbench: Workbench
let folder: FilePath
let page: Page
/** Addresses that the window has asked for and that are no files of this computer. */
const foreignRequests: string[] = []

beforeAll(async () => {
  workbench = await startWorkbench({files: {"mine.md": "mine"}})
  folder = toFilePath(await writeFolderFromElsewhere(workbench.home))
  // Registered before the folder's window opens, so that its very first requests are recorded too.
  workbench.application.context.on("request", request => {
    const url = request.url()
    if (!/^(?:file:\/\/\/|data:|blob:)/.test(url)) foreignRequests.push(url)
  })
  page = await workbench.openWindow(folder)
})

const openFile = async (name: string) => {
  await page.click(`.file-tree-row[data-file-path$="/${name}"]`)
  await page.locator(`.tab.active[data-tab-path$="/${name}"]`).waitFor()
}

const exportAs = async (label: string) => {
  await page.getByRole("button", {name: "Export", exact: true}).click()
  await page.getByRole("menuitem", {name: label}).click()
}

/** Takes the proposed name, which a link has. */
async function replaceLink(name: string) {
  const dialog = await workbench.application.page("dialog.html")
  await dialog.getByRole("button", {name: "Save", exact: true}).click()
  await workbench.application.answerDialog("Replace")
  const path = join(folder, name)
  // `lstat` looks at the link itself, not its target. It reports a file only once the link has
  // been replaced; writing through the link would leave it a link, and the wait would fail.
  await workbench.application.until(async () => (await lstat(path)).isFile())
  return readFile(path)
}

it("opens one window, with the tabs that others had open in the folder", async () => {
  const tabs = page.locator(".tab")
  await tabs.nth(1).waitFor()
  expect((await tabs.allInnerTexts()).sort()).toEqual(["README.md", "inside.md"])
  expect(workbench.windows()).toHaveLength(2)
})

it("reads folders behind links when they open, wherever they lead", async () => {
  // Matches the full path, because the nested folders repeat the names `a` and `b` and an ending
  // would fit several rows.
  const row = (name: string) => page.locator(`.file-tree-row[data-file-path="${folder}/${name}"]`)
  // The order matters: each click opens the folder that holds the next row. `a` then shows up
  // again inside itself, one level per click and not in an endless walk.
  for (const name of ["", "/a", "/a/node_modules", "/a/node_modules/b", "/a/node_modules/b/node_modules"])
    await row(`packages${name}`).click()
  await row("packages/a/node_modules/b/node_modules/a").waitFor()
  await row("packages").click()
  await workbench.open("mine.md")
})

it("shows the folder's own pictures, and looks for none on another machine", async () => {
  await openFile("README.md")
  // Wait for the outside picture to be given up first, or the list below could be taken before it
  // had a chance to load.
  await page.locator(".cm-content img[alt=shared][data-reference-status=unresolved]").waitFor()
  const image = page.locator('.cm-content img[src]:not([src=""])')
  await image.first().waitFor()
  expect(await image.evaluateAll(all => all.map(image => image.getAttribute("alt")))).toEqual(["picture"])
})

it("asks before it follows a link to another machine", async () => {
  await page
    .locator(".cm-content")
    .getByText("share", {exact: true})
    .click({modifiers: ["ControlOrMeta"]})
  await page.getByRole("dialog", {name: "Open a file on the machine “tmp”?"}).waitFor()
  await page.getByRole("button", {name: "Cancel"}).click()
  expect(await page.locator(".tab.active").getAttribute("data-tab-path")).toBe(`${folder}/README.md`)
})

it("exports pictures only, and packs nothing from outside unasked", async () => {
  await exportAs("Export HTML")
  const html = (await replaceLink("README.html")).toString()
  // One embedded image is expected, and the next check rejects a `src` of any other kind.
  expect(html.match(/src="data:[^;]*/g)).toEqual(['src="data:image/png'])
  expect(html).not.toMatch(/src="(?!data:)/)

  await exportAs("Export PDF")
  expect((await replaceLink("README.pdf")).subarray(0, 4).toString()).toBe("%PDF")

  await exportAs("Export Markdown")
  const question = page.getByRole("dialog", {name: "Pack files from outside the workspace?"})
  await question.waitFor()
  // `inside.md` is not in question, so leaving these three out must still pack it, as the
  // archive's listing shows.
  expect(await question.locator(".reference-path").allTextContents()).toEqual([
    toFilePath(join(workbench.home, ".ssh/id_rsa")),
    `${folder}/linked.txt`,
    `${folder}/linked-folder/id_rsa`,
  ])
  await question.getByRole("button", {name: "Leave them out"}).click()
  const archive = unzipSync(await replaceLink("README.zip"))
  expect(Object.keys(archive)).toEqual(["README.md", "assets/picture.png", "assets/inside.md"])
})

// Has to stay last, since it judges what all the tests above have caused.
it("has changed no file outside and asked no other machine", async () => {
  const privateFolder = join(workbench.home, ".ssh")
  expect((await readdir(privateFolder)).sort()).toEqual(["id_rsa", "share.md", "shared.png"])
  expect(await readFile(join(privateFolder, "id_rsa"), "utf8")).toBe(secret)
  expect(foreignRequests).toEqual([])
})
