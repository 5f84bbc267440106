/*
 * Keeps one session for each running search, found by its id, and steers it by the messages that
 * come through the port. Sessions send their results straight back through the same port.
 */
import {parentPort, workerData} from "node:worker_threads"
import type {MessageFromWorker, MessageToWorker} from "../../packages/search"
import {SearchSession} from "./engine/session"

/** Runs the searches of all windows, apart from the host's own work. */
const {rgPath} = workerData as {rgPath: string}
const port = parentPort!
const sessions = new Map<string, SearchSession>()
const send = (message: MessageFromWorker) => port.postMessage(message)

port.on("message", (message: MessageToWorker) => {
  if (message.type === "dispose") {
    for (const session of sessions.values()) session.cancel()
    port.close()
  } else if (message.type === "begin") {
    const {id, kind, query} = message
    // Messages that come for this id after the end find no session and are dropped.
    const onEnd = () => sessions.delete(id)
    const session = new SearchSession({id, kind, query, program: rgPath, send, onEnd})
    // Stored before it begins, so that an end reported at once finds the entry to delete.
    sessions.set(id, session)
    void session.begin()
  } else sessions.get(message.id)?.handle(message)
})
