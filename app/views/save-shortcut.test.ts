/*
 * Drives the handler of the save shortcut with made-up hooks and bare event objects, so no editor
 * or file is needed. One test presses the key again while a save is still running, the other lets
 * a save fail on a conflict.
 */
import {expect, it, vi} from "vitest"
import {watchTyping} from "../services"
import {createSaveShortcutHandler} from "./save-shortcut"

it("saves once more what was typed while it saved, however often it was asked to", async () => {
  let text = "one"
  const saved: string[] = []
  const report = vi.fn()
  const save = createSaveShortcutHandler({
    available: () => true,
    blocked: () => false,
    conflicted: () => false,
    openConflict: () => {},
    async save() {
      saved.push(text)
      await Promise.resolve()
    },
    report,
  })
  const press = () => save({ctrlKey: true, key: "s", preventDefault() {}} as KeyboardEvent)
  const first = press()
  // The first press has already stored "one" and waits inside save. Both later presses merely set
  // the same flag, so the loop runs one more time.
  text = "one two"
  press()
  press()
  await first
  expect(saved).toEqual(["one", "one two"])
  await press()
  expect(saved).toHaveLength(3)
  expect(report).not.toHaveBeenCalled()
})

it("compares two versions only when the user has finished the sentence", async () => {
  const page = new EventTarget()
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page))
  watchTyping()
  let isConflicted = false
  const openConflict = vi.fn()
  const save = createSaveShortcutHandler({
    available: () => true,
    blocked: () => false,
    conflicted: () => isConflicted,
    openConflict,
    async save() {
      isConflicted = true
      throw new Error("The file has changed")
    },
    report: vi.fn(),
  })
  page.dispatchEvent(new Event("keydown"))
  await save({ctrlKey: true, key: "s", preventDefault() {}} as KeyboardEvent)
  // The handler doesn't wait for the pause in typing: its promise settles before the conflict
  // opens.
  expect(openConflict).not.toHaveBeenCalled()
  await vi.waitFor(() => expect(openConflict).toHaveBeenCalledOnce(), 10_000)
})
