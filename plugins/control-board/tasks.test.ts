import {expect, it} from "vitest"
import {addTask, isDue, isForToday, readTasks, setDone} from "./tasks"

const today = new Date(2027, 0, 5, 14, 32)

it("reads tasks, and reminders by their time", () => {
  const text =
    "# Agenda\r\n- [ ] Call Ann\r\n* [x] 9:05 Tea\n- [ ] 2027-01-06 08:00 Train\n- no task\n- [ ] 25:70 odd"
  const tasks = readTasks(text, today)
  expect(tasks.map(({title, isDone}) => [title, isDone])).toEqual([
    ["Call Ann", false],
    ["Tea", true],
    ["Train", false],
    ["25:70 odd", false],
  ])
  expect(tasks[1]!.due).toEqual(new Date(2027, 0, 5, 9, 5))
  expect(tasks.map(task => isForToday(task, today))).toEqual([true, true, false, true])
})

it("ticks the task that was meant, or none", () => {
  const text = "- [ ] a\r\n- [ ] 14:30 b\r\n"
  const [, task] = readTasks(text, today)
  const ticked = setDone(text, task!, true)
  expect(ticked).toBe("- [ ] a\r\n- [x] 14:30 b\r\n")
  expect(setDone(ticked, task!, false)).toBe(text)
  expect(setDone(`new line\n${text}`, task!, true)).toBe(`new line\n${text}`)
})

it("adds a task behind the last one", () => {
  expect(addTask("", "a")).toBe("- [ ] a\n")
  expect(addTask("# Agenda\n", "a")).toBe("# Agenda\n\n- [ ] a\n")
  expect(addTask("- [x] a\r\n\r\ntext", "b")).toBe("- [x] a\r\n- [ ] b\r\n\r\ntext")
})

it("reminds when it is time, and not of what is long past", () => {
  const dueAt = (time: string) => isDue(readTasks(`- [ ] ${time} x`, today)[0]!, today)
  expect(["14:31", "14:33", "14:20"].map(dueAt)).toEqual([true, false, false])
})
