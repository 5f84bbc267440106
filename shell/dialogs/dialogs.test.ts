import {mkdir} from "node:fs/promises"
import {join} from "node:path"
import {expect, it, onTestFinished} from "vitest"
import {startTestShell, until} from "../test-shell"

/** A dialog that asks where to save something, and what a person does there. */
async function askWhereToSave(name = "aux") {
  const {shell, folder, stop} = await startTestShell({canBeName: name => name !== "aux.md"})
  onTestFinished(stop)
  const filters = [{name: "Markdown", extensions: ["md"]}]
  const chosen = shell.dialogs.pickSavePath({startPath: join(folder, name), filters})
  const dialog = await until(() => shell.windows.get(1))
  return {
    folder,
    chosen,
    press: (label: string) =>
      until(() =>
        dialog.evaluate<boolean>(`{
          const buttons = [...document.querySelectorAll("button:enabled")]
          const button = buttons.findLast(({innerText, title}) => [innerText, title].includes("${label}"))
          button?.click()
          Boolean(button)
        }`),
      ),
    type: (field: string, text: string) =>
      dialog.evaluate(`{
        const field = document.querySelector("${field}")
        field.value = "${text}"
        field.dispatchEvent(new InputEvent("input"))
      }`),
    sees: (text: string) =>
      until(() => dialog.evaluate<boolean>(`document.body.innerText.includes(${JSON.stringify(text)})`)),
  }
}

it("saves under no name that a file can't have, and says so", async () => {
  const {folder, chosen, press, type, sees} = await askWhereToSave()
  await press("Save")
  await sees('"aux.md" cannot be')
  await press("OK")
  await type("#file-name", "auxiliary")
  await press("Save")
  expect(await chosen).toBe(join(folder, "auxiliary.md"))
})

it("offers the name also where the folder for it is gone", async () => {
  const {folder, chosen, press} = await askWhereToSave("gone/with it/plan")
  await press("Save")
  expect(await chosen).toBe(join(folder, "plan.md"))
})

it("makes a folder, and asks for another name when there is one already", async () => {
  const {folder, chosen, press, type, sees} = await askWhereToSave()
  await mkdir(join(folder, "Letters"))
  await press("New folder")
  await type("#new-folder", "Letters")
  await press("Create")
  await sees('"Letters" exists already')
  await press("OK")
  await type("#new-folder", "Notes")
  await press("Create")
  await sees("This folder is empty")
  await type("#file-name", "diary")
  await press("Save")
  expect(await chosen).toBe(join(folder, "Notes", "diary.md"))
})
