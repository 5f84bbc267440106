/** Tasks are the list items with a box in a Markdown file: `- [ ] Call Ann`. */

export interface Task {
  /** The line of the file, from 0. */
  line: number
  title: string
  isDone: boolean
  /** When to remind of it; a task without a time is for the whole day. */
  due?: Date
  /** The day that it is for, if it names one. */
  day?: string
}

const item = /^(\s*[-*+] \[)([ xX])(\] +)(.+?)\s*$/
const moment = /^(?:(\d{4}-\d{2}-\d{2})\s+)?(\d{1,2}:\d{2})\s+(.+)$/

const twoDigits = (value: number) => String(value).padStart(2, "0")
export const dayOf = (date: Date) =>
  [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join("-")

/** @param today gives the day to those that name only a time */
export function readTasks(markdown: string, today: Date): Task[] {
  return markdown.split("\n").flatMap((text, line) => {
    const found = item.exec(text.replace(/\r$/, ""))
    if (!found) return []
    const [, , box, , words] = found
    const isDone = box !== " "
    const [, day, time, title] = moment.exec(words!) ?? []
    const due = time && new Date(`${day ?? dayOf(today)}T${time.padStart(5, "0")}:00`)
    if (!due || Number.isNaN(due.getTime())) return {line, title: words!, isDone}
    return {line, title: title!, isDone, due, day}
  })
}

export const isForToday = ({day}: Task, today: Date) => day === undefined || day === dayOf(today)

/** The text with a task's box ticked or empty. Nothing changes when the line holds another task by now. */
export function setDone(markdown: string, {line, title}: Task, isDone: boolean): string {
  const lines = markdown.split("\n")
  const text = lines[line] ?? ""
  if (!text.includes(title) || !item.test(text.replace(/\r$/, ""))) return markdown
  lines[line] = text.replace(/\[[ xX]\]/, isDone ? "[x]" : "[ ]")
  return lines.join("\n")
}

/** The text with another task behind the last one. */
export function addTask(markdown: string, words: string): string {
  const lineEnd = markdown.includes("\r\n") ? "\r\n" : "\n"
  const lines = markdown.split(lineEnd)
  const last = lines.findLastIndex(line => item.test(line))
  const task = `- [ ] ${words}`
  if (last >= 0) lines.splice(last + 1, 0, task)
  else return `${markdown.trimEnd()}${markdown.trim() ? lineEnd + lineEnd : ""}${task}${lineEnd}`
  return lines.join(lineEnd)
}

/** How long after its time a reminder still makes sense. */
const LATEST_MS = 10 * 60_000

export const isDue = ({due, isDone}: Task, now: Date) =>
  !isDone && due !== undefined && due <= now && now.getTime() - due.getTime() < LATEST_MS
