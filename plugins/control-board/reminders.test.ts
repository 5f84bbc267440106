/*
 * Checks that `remind` tells of a due task once, with a map in place of local storage and a list
 * that takes the notices.
 */
import {expect, it, vi} from "vitest"
import {tasksFor} from "./tasks"

it("reminds of a task once, also after a restart", async () => {
  const stored = new Map<string, string>()
  const localStorage = {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  }
  const notices: string[] = []
  const desktopExperienceApi = {
    // `push` answers the new length, so this is true, as for a notice that was shown.
    notify: async ({title}: {title: string}) => notices.push(title) > 0,
    companionActivity: async () => {},
  }
  Object.assign(globalThis, {localStorage, FolivantPluginHost: {desktop: {desktopExperienceApi}}})
  const now = new Date(2027, 0, 5, 14, 32)
  const remindOf = async (text: string) => {
    // Loads the module anew, as a restart does; only `stored` outlives it.
    vi.resetModules()
    const {remind} = await import("./reminders")
    await remind(tasksFor(text, "2027-01-05"), now, "Reminder")
  }
  await remindOf("- [ ] 14:30 Call Ann\n- [ ] 14:40 Later")
  await remindOf("- [ ] 14:30 Call Ann\n- [ ] 14:31 Tea")
  expect(notices).toEqual(["Call Ann", "Tea"])
})
