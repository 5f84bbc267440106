/** Tasks are the list items with a box in a Markdown file: `- [ ] Call Ann`. */

export interface Task {
  /** The line of the file, from 0, and its text. */
  line: number
  source: string
  /** How many lines before it have the same text. */
  twins: number
  /** In Markdown. */
  title: string
  isDone: boolean
  /** When to remind of it; a task without a time is for the whole day. */
  due?: Date
  /** The day that it is for, if it names one. */
  day?: string
}

const item = /^(\s*[-*+] \[)([ xX])(\] +)(.+?)\s*$/
const date = /^(\d{4}-\d{2}-\d{2})\s+(.+)$/
/**
 * "14:30", "2:30 pm", "2.30pm" or "at 2 pm". Chinese keyboards have a colon of their own, and Chinese needs no blank
 * behind a time.
 */
const clock =
  /^(?:at\s+)?([01]?\d|2[0-3])(?=[:：]|(?:\.\d\d)?\s*[ap]\.?m\b)(?:[:：.]([0-5]\d))?(?:\s*([ap])\.?m\b\.?)?(?:\s+|(?=\p{Script=Han}))(.+)$/iu

const twoDigits = (value: number) => String(value).padStart(2, "0")
export const dayOf = (date: Date) =>
  [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join("-")

const isDay = (text: string) => dayOf(new Date(`${text}T00:00`)) === text

/** The time at the beginning of a task's words, and what follows it. */
function readTime(words: string, day: string) {
  const [, digits, minute = "00", half, title] = clock.exec(words) ?? []
  if (!digits) return
  const said = Number(digits)
  const isOfHalf = half !== undefined && said <= 12
  const hour = isOfHalf ? (said % 12) + (half.toLowerCase() === "p" ? 12 : 0) : said
  return {due: new Date(`${day}T${twoDigits(hour)}:${minute}`), title: title!}
}

/** @param today is the day of those that name only a time */
export function readTasks(markdown: string, today: string): Task[] {
  const seen = new Map<string, number>()
  return markdown.split("\n").flatMap((source, line) => {
    const [, , box, , words] = item.exec(source.replace(/\r$/, "")) ?? []
    if (!words) return []
    const [, day, more] = date.exec(words) ?? []
    const dated = day && isDay(day) ? {day, title: more!} : {title: words}
    const timed = readTime(dated.title, dated.day ?? today)
    const twins = seen.get(source) ?? 0
    seen.set(source, twins + 1)
    return {line, source, twins, isDone: box !== " ", ...dated, ...timed}
  })
}

/** The tasks of a day, the open ones first: those for the whole day, then the others in the order of time. */
export function tasksFor(markdown: string, today: string): Task[] {
  const tasks = readTasks(markdown, today)
    .filter(({day}) => day === undefined || day === today)
    .sort((a, b) => (a.due?.getTime() ?? 0) - (b.due?.getTime() ?? 0))
  return [...tasks.filter(({isDone}) => !isDone), ...tasks.filter(({isDone}) => isDone)]
}

/**
 * The text with a task's box ticked or empty. The task may have moved; nothing changes when it is gone, or says
 * something else by now.
 */
export function setDone(markdown: string, {source, twins}: Task, isDone: boolean): string {
  const lines = markdown.split("\n")
  const place = lines.flatMap((text, line) => (text === source ? [line] : []))[twins]
  if (place === undefined) return markdown
  lines[place] = source.replace(/\[[ xX]\]/, isDone ? "[x]" : "[ ]")
  return lines.join("\n")
}

const opensBlock = /^(?:[-*+#>|`~]|\d+[.)])/

/** The last line of what is written below an item of a list, and so belongs to it. */
function endOfItem(lines: readonly string[], item: number): number {
  let end = item
  for (const [index, line] of lines.entries()) {
    if (index <= item || !line.trim()) continue
    const goesOn = index === end + 1 && !opensBlock.test(line)
    if (!goesOn && !/^\s/.test(line)) break
    end = index
  }
  return end
}

/** The text with another task behind the last one. Its words may come from a list, with their box. */
export function addTask(markdown: string, words: string): string {
  const lineEnd = markdown.includes("\r\n") ? "\r\n" : "\n"
  const task = `- [ ] ${words.replace(/^(?:[-*+] +)?(?:\[[ xX]\] +)?/, "")}`
  const lines = markdown.split("\n")
  const last = lines.findLastIndex(line => item.test(line))
  if (last < 0) return `${markdown.trimEnd()}${markdown.trim() ? lineEnd + lineEnd : ""}${task}${lineEnd}`
  const before = lines
    .slice(0, endOfItem(lines, last) + 1)
    .join("\n")
    .replace(/\r$/, "")
  return before + lineEnd + task + markdown.slice(before.length)
}

/** How long after its time a reminder still makes sense. */
const LATEST_MS = 10 * 60_000

export const isDue = ({due, isDone}: Task, now: Date) =>
  !isDone && due !== undefined && due <= now && now.getTime() - due.getTime() < LATEST_MS
