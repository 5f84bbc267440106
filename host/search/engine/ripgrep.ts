import {spawn} from "node:child_process"
import {setImmediate as nextTurn} from "node:timers/promises"

export interface RipgrepOptions {
  program: string
  args: string[]
  folder: string
  /** Searched in place of files. */
  input?: string
  /** Stops the program. */
  signal: AbortSignal
  /** Ends each piece of output. Default: a line feed. */
  separator?: "\n" | "\0"
  onStart(pid: number): void
  onEnd(pid: number): void
}

/** Output that may wait to be handled before the program has to wait, in UTF-16 units. */
const MOST_WAITING = 32 * 1024 * 1024
/** Handling goes on for this long before more output is taken. */
const TURN_MS = 4

/** The plain part of an error message about a pattern. */
function describeFailure(output: string): string {
  const reason = /error: ([^\n]+)/.exec(output)?.[1]
  if (reason && output.includes("regex")) return `Invalid regular expression: ${reason}`
  return output.replace(/^rg: /, "").trim()
}

/**
 * Runs the search program and hands over its output piece by piece; the next one follows when `onPiece` is
 * done. Settles when all was handed over: with false when some files could not be read. Rejects when the
 * program refuses its arguments or cannot run.
 */
export async function runRipgrep(
  {program, args, folder, input, signal, separator = "\n", onStart, onEnd}: RipgrepOptions,
  onPiece: (piece: string) => void | Promise<void>,
): Promise<boolean> {
  const target = input === undefined ? "." : "-"
  const child = spawn(program, [...args, "--", target], {cwd: folder, signal, windowsHide: true})
  const {pid, stdin, stdout, stderr} = child
  if (pid !== undefined) onStart(pid)
  stdin.on("error", () => {}) // it has read enough
  stdin.end(input)
  let complaints = ""
  stderr.setEncoding("utf8").on("data", (text: string) => (complaints += text))

  // Output is taken as fast as it comes and handled apart from that: a full pipe would stop the program.
  const texts: string[] = []
  let waiting = 0
  let wake = () => {}
  stdout.setEncoding("utf8").on("data", (text: string) => {
    texts.push(text)
    waiting += text.length
    if (waiting > MOST_WAITING) stdout.pause()
    wake()
  })
  let hasEnded = false
  const ended = new Promise<number | null>((resolve, reject) => {
    child.on("error", error => (signal.aborted ? undefined : reject(error)))
    child.on("close", resolve)
  }).finally(() => {
    hasEnded = true
    if (pid !== undefined) onEnd(pid)
    wake()
  })

  let rest = ""
  let turnEndsAt = performance.now() + TURN_MS
  while (!signal.aborted) {
    const text = texts.shift()
    if (text === undefined) {
      if (hasEnded) break
      await new Promise<void>(resolve => (wake = resolve))
      continue
    }
    waiting -= text.length
    if (waiting <= MOST_WAITING) stdout.resume()
    const pieces = (rest + text).split(separator)
    rest = pieces.pop()!
    for (const piece of pieces) {
      const handled = onPiece(piece)
      if (handled) await handled
    }
    if (performance.now() > turnEndsAt) {
      await nextTurn()
      turnEndsAt = performance.now() + TURN_MS
    }
  }
  stdout.resume() // a paused output would keep the end of the program from being noticed
  const code = await ended
  if (code === 2 && complaints && !signal.aborted) throw new Error(describeFailure(complaints))
  return signal.aborted || code !== 2
}
