import {beginningOf} from "../../packages/core"
import {desktopExperienceApi} from "./host"
import {rendered} from "./rendered"
import {isDue, type Task} from "./tasks"

const KEY = "control-board.reminded"

/** What the user was reminded of, also before a restart: keys with the task's time in milliseconds. */
const readShown = (): Record<string, number> => JSON.parse(localStorage.getItem(KEY) ?? "{}")

/** Tells the user of each task once, when its time has come. */
export async function remind(tasks: readonly Task[], now: Date, body: string) {
  for (const task of tasks.filter(task => isDue(task, now))) {
    const due = task.due!.getTime()
    // The host shows each key once, whichever window comes first.
    const key = `control-board ${task.due!.toISOString()} ${task.title}`.slice(0, 120)
    const recent = Object.entries(readShown()).filter(([, time]) => now.getTime() - time < 24 * 3600_000)
    if (recent.some(([shown]) => shown === key)) continue
    const {text} = await rendered(task.title)
    if (!(await desktopExperienceApi.notify({key, title: beginningOf(text, 100), body}))) continue
    localStorage.setItem(KEY, JSON.stringify({...Object.fromEntries(recent), [key]: due}))
    await desktopExperienceApi.companionActivity("reminder")
  }
}
