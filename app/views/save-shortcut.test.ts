import {expect, it, vi} from "vitest"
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
  text = "one two"
  press()
  press()
  await first
  expect(saved).toEqual(["one", "one two"])
  await press()
  expect(saved).toHaveLength(3)
  expect(report).not.toHaveBeenCalled()
})
