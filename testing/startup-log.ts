/*
 * Measures a start by the application's own log: it is read again and again until a note is ready,
 * then the application is stopped and the entries become times since its launch.
 */
import {readFile} from "node:fs/promises"
import {join} from "node:path"
import {type RunningApplication, spawnApplication} from "./application"
import {showsWindows} from "./bare-browser"

interface LogEntry {
  time: string
  event: string
  pid: number
  stage?: string
}

/**
 * Answers undefined for entries that are no step, and the loop below skips those.
 */
const stepOf = ({event, stage}: LogEntry) =>
  event.startsWith("startup.") ? stage : event.match(/^(workspace|editor)\.open\.(start|complete)$/)?.[0]

/**
 * An earlier run may have written to the same log, hence the filter by process.
 */
async function readLog({userData, process}: RunningApplication) {
  const text = await readFile(join(userData, "logs/folivant.log"), "utf8")
  // The last line may still be written.
  const entries = text.split("\n").slice(0, -1)
  return entries.map(line => JSON.parse(line) as LogEntry).filter(({pid}) => pid === process.pid)
}

export const NOTE_READY = "editor.open.complete"

/** Starts the application until a note is ready for typing. Answers when each step was reached, in milliseconds. */
export async function startUntilNote(home: string): Promise<Map<string, number>> {
  const application = await spawnApplication({home, isHeaded: showsWindows})
  // Answers the entries themselves once the note is ready, and false until then.
  const entries = await application.until(async () => {
    const entries = await readLog(application)
    return entries.some(({event}) => event === NOTE_READY) && entries
  })
  await application.stop()
  const steps = new Map<string, number>()
  // A step logged twice keeps its later time.
  for (const entry of entries) {
    const step = stepOf(entry)
    if (step) steps.set(step, Date.parse(entry.time) - application.startedAt)
  }
  return steps
}
