/*
 * Checks on plain texts, without files or windows, how tasks are read, chosen for a day, ticked
 * and added. The day is passed in as a string and the present as a date, so the results don't hang
 * on the clock. Due times are compared as local time.
 */
import {expect, it} from "vitest"
import {addTask, isDue, readTasks, setDone, tasksFor} from "./tasks"

const today = "2027-01-05"

it("reads tasks with their day and time", () => {
  // The day left out is that of `today`, as a time without a date counts for the current day.
  const at = (hour: number, minute: number, day = 5) => new Date(2027, 0, day, hour, minute)
  // 3:40 pm becomes 15:40 and 12:05 a.m. becomes 0:05. What is no real time or date, such as 25:70
  // or 30 February, stays in the title, and so does a bare number as in "3 apples".
  const cases: [line: string, title: string, day?: string, due?: Date][] = [
    ["- [ ] Call Ann", "Call Ann"],
    ["* [x] 9:05 Tea", "Tea", undefined, at(9, 5)],
    ["- [ ] 2027-01-06 08:00 Train", "Train", "2027-01-06", at(8, 0, 6)],
    ["- [ ] 2027-01-06 Pay rent", "Pay rent", "2027-01-06"],
    ["- [ ] 15：30开会", "开会", undefined, at(15, 30)],
    ["- [ ] 3:40 pm Tea", "Tea", undefined, at(15, 40)],
    ["- [ ] 3.30pm Tea", "Tea", undefined, at(15, 30)],
    ["- [ ] at 4 pm Tea", "Tea", undefined, at(16, 0)],
    ["- [ ] 12:05 a.m. Fireworks", "Fireworks", undefined, at(0, 5)],
    ["- [ ] 2027-01-06 9PM News", "News", "2027-01-06", at(21, 0, 6)],
    ["- [ ] 3:40 pmt", "pmt", undefined, at(3, 40)],
    ["- [ ] 3 pmt", "3 pmt"],
    ["- [ ] 3 apples", "3 apples"],
    ["- [ ] 3.30 kg", "3.30 kg"],
    ["- [ ] at 9 Elm Street", "at 9 Elm Street"],
    ["- [ ] 25:70 odd", "25:70 odd"],
    ["- [ ] 2027-02-30 odd", "2027-02-30 odd"],
  ]
  const text = cases.map(([line]) => line).join("\r\n")
  const tasks = readTasks(`# Agenda\n\n- no task\n${text}`, today)
  expect(tasks.map(({title, day, due}) => [title, day, due])).toEqual(
    cases.map(([, title, day, due]) => [title, day, due]),
  )
  expect(tasks.map(({isDone}) => isDone).indexOf(true)).toBe(1)
})

it("has the tasks of the day in the order of time, open ones first", () => {
  const tasks = [
    "[x] done",
    "[ ] 14:00 late",
    "[ ] 9:30 early",
    "[ ] open",
    "[ ] 2027-01-04 past",
    `[ ] ${today} today`,
  ]
  const text = tasks.map(task => `- ${task}`).join("\n")
  // Open tasks without a time lead, then 9:30 comes before 14:00, and the done one is last. The
  // task of the day before is left out.
  expect(tasksFor(text, today).map(({title}) => title)).toEqual(["open", "today", "early", "late", "done"])
})

it("ticks the task that was meant, wherever it is by now, or none", () => {
  const text = "- [ ] a\r\n- [ ] 14:30 b\r\n- [ ] a\r\n"
  const [, b, a] = readTasks(text, today)
  expect(setDone(text, b!, true)).toBe("- [ ] a\r\n- [x] 14:30 b\r\n- [ ] a\r\n")
  // Of two tasks with the same words the second was meant, and it is still the second after a line
  // was put in front.
  expect(setDone(`new line\n${text}`, a!, true)).toBe(`new line\n- [ ] a\r\n- [ ] 14:30 b\r\n- [x] a\r\n`)
  // A title that merely begins like the task's doesn't match, and the text stays as it was.
  expect(setDone("- [ ] 14:30 bb\r\n", b!, true)).toBe("- [ ] 14:30 bb\r\n")
})

it("adds a task behind the last one", () => {
  // The new task goes behind the lines that belong to the last one, nested items included. A
  // heading without tasks gets a blank line after it, and a text with `\r\n` in it gets that break
  // before the task.
  const cases = [
    ["", "- [ ] new\n"],
    ["# Agenda\n", "# Agenda\n\n- [ ] new\n"],
    ["- [x] a\r\n\r\ntext", "- [x] a\r\n- [ ] new\r\n\r\ntext"],
    ["one\r\n- [ ] a", "one\r\n- [ ] a\r\n- [ ] new"],
    ["- [ ] a\n\r\ntext", "- [ ] a\r\n- [ ] new\n\r\ntext"],
    ["- [ ] a\nand more\n# b", "- [ ] a\nand more\n- [ ] new\n# b"],
    ["- [ ] a\n  - [ ] b\n  - c\n\n  d\n\ne", "- [ ] a\n  - [ ] b\n  - c\n\n  d\n- [ ] new\n\ne"],
  ] as const
  for (const [text, changed] of cases) expect(addTask(text, "new")).toBe(changed)
  // A list mark or box that is typed along isn't doubled.
  for (const words of ["- [ ] new", "* [x] new", "- new", "[ ] new"])
    expect(addTask("", words)).toBe("- [ ] new\n")
})

it("reminds when it is time, and not of what is long past", () => {
  const now = new Date(2027, 0, 5, 14, 32)
  const dueAt = (time: string) => isDue(readTasks(`- [ ] ${time} x`, today)[0]!, now)
  // At 14:32 a task of 14:31 is due, 14:33 is still to come, and 14:20 is too long past.
  expect(["14:31", "14:33", "14:20"].map(dueAt)).toEqual([true, false, false])
})
