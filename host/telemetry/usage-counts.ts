import {fileURLToPath} from "node:url"
import {baseName, isPathWithin} from "../../packages/core"

/** What is counted; anything else is not. */
const knownOperations = [
  "install",
  "launch",
  "new_window",
  "export_pdf",
  "export_html",
  "print",
  "update_check",
  "update_available",
  "update_download",
  "update_install",
] as const
type CountedOperation = (typeof knownOperations)[number]

export interface Diagnostic {
  code: "renderer_error"
  /** Places in the application's own code: file name, line and column. */
  stack: string[]
}

/** The places of an error's stack that lie in the application's own files. No path remains, which may hold a name. */
export function codeLocations(stack: string, programFolder: string): string[] {
  const locations: string[] = []
  for (const [, address, place] of stack.matchAll(
    /((?:file:\/\/|\/|[a-z]:\\)[^\n()]*?\.[cm]?js):(\d+:\d+)/gi,
  )) {
    let path = address!
    try {
      if (path.startsWith("file:")) path = fileURLToPath(path)
    } catch {
      continue
    }
    if (isPathWithin(path, programFolder)) locations.push(`${baseName(path)}:${place}`)
  }
  return locations.slice(0, 8)
}

/** What has happened since the last report. */
export class UsageCounts {
  private operations: Partial<Record<CountedOperation, number>> = {}
  private diagnostics: Diagnostic[] = []
  private activeSeconds = 0

  count(operation: string) {
    const name = knownOperations.find(known => known === operation)
    if (name) this.operations[name] = Math.min(100_000, (this.operations[name] ?? 0) + 1)
  }

  addActiveTime(seconds: number) {
    this.activeSeconds += seconds
  }

  addDiagnostic(stack: string, programFolder: string) {
    if (this.diagnostics.length < 5)
      this.diagnostics.push({code: "renderer_error", stack: codeLocations(stack, programFolder)})
  }

  private get activeMinutes() {
    return Math.floor(this.activeSeconds / 60)
  }

  get isEmpty() {
    return !this.activeMinutes && !this.diagnostics.length && !Object.keys(this.operations).length
  }

  /** Hands over everything but the seconds that make no whole minute yet. */
  take() {
    const {operations, diagnostics, activeMinutes} = this
    this.operations = {}
    this.diagnostics = []
    this.activeSeconds %= 60
    return {operations, active_minutes: activeMinutes, diagnostics}
  }

  clear() {
    this.take()
    this.activeSeconds = 0
  }
}
