import {join} from "node:path"
import {expect, it, onTestFinished} from "vitest"
import {startTestShell, until} from "../test-shell"

it("saves under no name that a file can't have, and says so", async () => {
  const {shell, folder, stop} = await startTestShell({canBeName: name => name !== "aux.md"})
  onTestFinished(stop)
  const filters = [{name: "Markdown", extensions: ["md"]}]
  const chosen = shell.dialogs.pickSavePath({startPath: join(folder, "aux"), filters})
  const dialog = await until(() => shell.windows.get(1))
  const press = (label: string) =>
    until(() =>
      dialog.evaluate<boolean>(`{
        const buttons = [...document.querySelectorAll("button:enabled")]
        const button = buttons.findLast(({innerText}) => innerText === "${label}")
        button?.click()
        Boolean(button)
      }`),
    )
  await press("Save")
  await until(() => dialog.evaluate<boolean>(`document.body.innerText.includes('"aux.md" cannot be')`))
  await press("OK")
  await dialog.evaluate(`{
    const field = document.querySelector("#file-name")
    field.value = "auxiliary"
    field.dispatchEvent(new InputEvent("input"))
  }`)
  await press("Save")
  expect(await chosen).toBe(join(folder, "auxiliary.md"))
})
