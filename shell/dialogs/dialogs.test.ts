/*
 * Drives the open and save dialogs through a running test shell, page and disk included. A test
 * asks for a path and holds on to the unanswered promise, works the dialog's page with scripts and
 * key events, and then compares what the promise yields. Awaiting the promise earlier would hang
 * the test, because it settles only when the dialog is done. Steps that depend on the page having
 * caught up poll with until.
 */
import {mkdir, writeFile} from "node:fs/promises"
import {join} from "node:path"
import {expect, it, onTestFinished} from "vitest"
import {startTestShell, type TestShell, until} from "../test-shell"

/** What a person does in the dialog that is open. */
async function useDialog({shell, folder}: TestShell) {
  // The window opens some asynchronous steps after the request, so it is polled for. It is
  // expected under id 1, so no other window may be opened before it.
  const dialog = await until(() => shell.windows.get(1))
  return {
    folder,
    evaluate: (script: string) => dialog.evaluate(script),
    // Retries until an enabled button matches, so a button that is still disabled is waited for.
    // The last match wins, because a question is drawn after the picker it covers. Icon buttons
    // are found by their title.
    press: (label: string) =>
      until(() =>
        dialog.evaluate<boolean>(`{
          const buttons = [...document.querySelectorAll("button:enabled")]
          const button = buttons.findLast(({innerText, title}) => [innerText.trim(), title].includes("${label}"))
          button?.focus()
          button?.click()
          Boolean(button)
        }`),
      ),
    // Setting a value from a script fires no event, and the page keeps its state through input
    // handlers, hence the event. The field must exist already, and the text may hold no double
    // quote or backslash, since it is pasted into the script as it is.
    type: (field: string, text: string) =>
      dialog.evaluate(`{
        const field = document.querySelector("${field}")
        field.value = "${text}"
        field.dispatchEvent(new InputEvent("input"))
      }`),
    // Keys go to whatever has the focus. Enter needs its text and key code to act as a real one.
    async pressKeys(...keys: string[]) {
      for (const key of keys)
        for (const type of ["keyDown", "keyUp"] as const)
          await dialog
            .target!.session.send("Input.dispatchKeyEvent", {
              type,
              key,
              text: type === "keyUp" ? undefined : key === "Enter" ? "\r" : key,
              windowsVirtualKeyCode: key === "Enter" ? 13 : undefined,
            })
            .catch(error => {
              // The dialog may be gone before the key is up.
              if (key !== "Enter") throw error
            })
    },
    // JSON.stringify lets the text itself contain quotes, as in '"aux.md" cannot be'.
    sees: (text: string) =>
      until(() => dialog.evaluate<boolean>(`document.body.innerText.includes(${JSON.stringify(text)})`)),
  }
}

/** A dialog that asks where to save something. */
async function askWhereToSave(name = "aux") {
  // Refuses just "aux.md", so the default name "aux" fails only once the filter's extension has
  // been added.
  const test = await startTestShell({canBeName: name => name !== "aux.md"})
  onTestFinished(test.stop)
  const filters = [{name: "Markdown", extensions: ["md"]}]
  // Not awaited here, and returned inside an object: an async function that returned the bare
  // promise would wait for it.
  const chosen = test.shell.dialogs.pickSavePath({startPath: join(test.folder, name), filters})
  return {chosen, ...(await useDialog(test))}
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

// None of the parent folders exist, so the start climbs to the test folder and carries "plan"
// along.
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
  // Shows that the new folder has been opened, so the name typed next belongs to it.
  await sees("This folder is empty")
  await type("#file-name", "diary")
  await press("Save")
  expect(await chosen).toBe(join(folder, "Notes", "diary.md"))
})

/** With a home folder of its own. */
async function startAtHome() {
  const test = await startTestShell()
  onTestFinished(test.stop)
  const home = join(test.folder, "home")
  // The places are listed from these folders at the time of asking, so Home leads here. The folder
  // must exist too, or the place is left out.
  test.shell.app.folders.home = home
  await mkdir(home)
  return {test, home}
}

it("saves in the folder that was clicked, also when Enter comes before its files", async () => {
  const {test, home} = await startAtHome()
  const chosen = test.shell.dialogs.pickSavePath({startPath: join(test.folder, "plan.md")})
  const {evaluate} = await useDialog(test)
  await until(() => evaluate('document.querySelector(".place") !== null'))
  // Click and Enter share one script, so no listing can arrive between them and confirming has to
  // wait for the folder.
  await evaluate(`{
    document.querySelectorAll(".place").forEach(place => place.innerText.includes("Home") && place.click())
    document.querySelector("#file-name").dispatchEvent(new KeyboardEvent("keydown", {key: "Enter", bubbles: true}))
  }`)
  expect(await chosen).toBe(join(home, "plan.md"))
})

it("opens the file whose name is typed after the home folder was clicked", async () => {
  const {test, home} = await startAtHome()
  for (const name of ["a.md", "b.md"]) await writeFile(join(home, name), "")
  const chosen = test.shell.dialogs.pickFiles({startPath: test.folder})
  const {press, pressKeys, sees} = await useDialog(test)
  await press("Home")
  await sees("b.md")
  // Opening the folder moved the focus to the list, where "b" selects the entry and Enter confirms
  // it.
  await pressKeys("b", "Enter")
  expect(await chosen).toEqual([join(home, "b.md")])
})

it.each(["pasted", "typed"])("opens the file whose path is %s in the place of the shown one", async how => {
  const {test, home} = await startAtHome()
  await writeFile(join(home, "a.md"), "")
  // The relative path counts from the folder that is shown, which is the parent of home.
  const path = how === "pasted" ? join(home, "a.md") : "home/a.md"
  const chosen = test.shell.dialogs.pickFiles({startPath: test.folder})
  const {evaluate, pressKeys} = await useDialog(test)
  await until(() => evaluate('document.querySelector(".current, [role=option]") !== null'))
  // Ctrl+L selects the whole shown path, so the inserted text replaces it.
  await evaluate(`{
    document.body.dispatchEvent(new KeyboardEvent("keydown", {key: "l", ctrlKey: true, bubbles: true}))
    document.execCommand("insertText", false, ${JSON.stringify(path)})
  }`)
  await pressKeys("Enter")
  expect(await chosen).toEqual([join(home, "a.md")])
})
