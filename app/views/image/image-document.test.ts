/*
 * Runs a workbench over one sound and one broken SVG, and checks the zoom of the first and the
 * recovery of the second once its file is mended.
 */
import {writeFile} from "node:fs/promises"
import {beforeAll, expect, it} from "vitest"
import {startWorkbench, type Workbench} from "../../../testing/workbench"

const drawing =
  '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"><rect width="40" height="20"/></svg>'

let workbench: Workbench
beforeAll(async () => {
  workbench = await startWorkbench({files: {"good.svg": drawing, "bad.svg": "no picture"}})
}, 60_000)

const openPicture = (name: string) =>
  workbench.page.locator(`.file-tree-row[data-file-path$="/${name}"]`).click()

it("shows a picture that can be zoomed, and says when one is damaged", async () => {
  const {page} = workbench
  await openPicture("good.svg")
  const image = page.locator(".viewer-canvas img")
  const width = async () => (await image.boundingBox())?.width ?? 0
  await expect.poll(width).toBe(40)
  await image.click()
  await page.keyboard.press("=")
  // One press enlarges the picture by a fifth: 40 × 1.2 = 48.
  await expect.poll(width).toBeCloseTo(48)

  await openPicture("bad.svg")
  const alert = page.locator(".image-document-message")
  await alert.waitFor()
  // The file must be whole before the click, since the button's new attempt has to find a readable
  // drawing.
  await writeFile(workbench.path("bad.svg"), drawing)
  await alert.getByRole("button").click()
  await expect.poll(width).toBe(40)
  await alert.waitFor({state: "detached"})
}, 60_000)
