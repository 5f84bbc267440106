import {spawn} from "node:child_process"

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

export interface RipgrepOutput {
  /** Whether the reader is too far behind: the program waits until `resume`. */
  pause(): void
  resume(): void
}

/** The plain part of an error message about a pattern. */
function describeFailure(output: string): string {
  const reason = /error: ([^\n]+)/.exec(output)?.[1]
  if (reason && output.includes("regex")) return `Invalid regular expression: ${reason}`
  return output.replace(/^rg: /, "").trim()
}

/**
 * Runs the search program and hands over its output piece by piece. Settles when all of it was handed over:
 * with false when some files could not be read. Rejects when the program refuses its arguments or cannot run.
 */
export function runRipgrep(
  {program, args, folder, input, signal, separator = "\n", onStart, onEnd}: RipgrepOptions,
  onPiece: (piece: string, output: RipgrepOutput) => void,
): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const target = input === undefined ? "." : "-"
    const child = spawn(program, [...args, "--", target], {cwd: folder, signal, windowsHide: true})
    const {pid, stdin, stdout, stderr} = child
    if (pid !== undefined) onStart(pid)
    const output = {pause: () => stdout.pause(), resume: () => stdout.resume()}

    let rest = ""
    stdout.setEncoding("utf8").on("data", (text: string) => {
      if (signal.aborted) return
      const pieces = (rest + text).split(separator)
      rest = pieces.pop()!
      for (const piece of pieces) onPiece(piece, output)
    })
    // A paused output would keep the end of the program from being noticed.
    signal.addEventListener("abort", output.resume, {once: true})
    let complaints = ""
    stderr.setEncoding("utf8").on("data", (text: string) => (complaints += text))
    stdin.on("error", () => {}) // it has read enough
    stdin.end(input)

    child.on("error", error => {
      if (!signal.aborted) reject(error)
    })
    child.on("close", code => {
      if (pid !== undefined) onEnd(pid)
      signal.removeEventListener("abort", output.resume)
      if (code === 2 && complaints && !signal.aborted) reject(new Error(describeFailure(complaints)))
      else resolve(signal.aborted || code !== 2)
    })
  })
}
