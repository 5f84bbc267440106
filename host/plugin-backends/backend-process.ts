import {fork} from "node:child_process"
import type {BackendStart, BackendToHost, HostToBackend} from "../../packages/plugin-core/backend"

const HEAP_MB = 512

interface ProcessOptions {
  /** The script that serves all backends. */
  scriptPath: string
  start: Omit<BackendStart, "hostId">
  /** Whether what the backend prints goes to the host's own output. */
  isHeard: boolean
  onMessage(message: BackendToHost): void
  onEnd(end: ProcessEnd): void
}

interface ProcessEnd {
  /** The error that ended it, if it could tell. */
  error?: string
  /** Exit code, or the name of the signal. */
  code?: number | string | null
}

export interface BackendProcess {
  /** A message that can't be copied is told to `onFailure`. */
  send(message: HostToBackend, onFailure?: (error: Error) => void): void
  /** Ends the process by force; settles when it is gone and can change nothing any more. */
  end(): Promise<void>
}

/**
 * Starts the process of a plugin's backend. A thread would not do: one that runs out of memory takes the whole
 * host with it.
 */
export function startBackendProcess(options: ProcessOptions): BackendProcess {
  const {scriptPath, start, isHeard, onMessage, onEnd} = options
  const output = isHeard ? "inherit" : "ignore"
  const {NODE_OPTIONS: _, ...env} = process.env
  const child = fork(scriptPath, [JSON.stringify({...start, hostId: process.pid} satisfies BackendStart)], {
    serialization: "advanced",
    execArgv: [`--max-old-space-size=${HEAP_MB}`],
    env,
    stdio: ["ignore", output, output, "ipc"],
  })
  let error: string | undefined
  const gone = new Promise<void>(resolve => {
    // Without a process there is no exit.
    child.on("error", ({message}) => {
      if (child.pid !== undefined) return
      resolve()
      onEnd({error: message})
    })
    child.on("exit", (code, signal) => {
      resolve()
      const tell = () => onEnd({error, code: signal ?? code})
      // Its last messages may still be on their way.
      if (child.connected) child.once("disconnect", tell)
      else tell()
    })
  })
  child.on("message", message => {
    const known = message as BackendToHost
    if (known.type === "crash") error = known.error
    else onMessage(known)
  })
  return {
    send(message, onFailure) {
      try {
        child.send(message, error => error && onFailure?.(error))
      } catch (error) {
        onFailure?.(error as Error)
      }
    },
    end() {
      child.kill("SIGKILL")
      return gone
    },
  }
}
