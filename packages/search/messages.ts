/** What the host and its search worker say to each other. Every message names the session that it is about. */
import type {SearchEvent, SearchKind, SearchRequest, SearchSummary} from "../core/channels/search"

/** An open document whose text is not on disk as it is. */
export interface DocumentSnapshot {
  /** Real path. */
  path: string
  documentId: string
  revision: number
}

export type MessageToWorker =
  | {type: "begin"; id: string; kind: SearchKind; query: SearchRequest}
  /** The text follows in chunks; each waits until the one before was taken. */
  | {type: "snapshot-begin"; id: string; snapshot: DocumentSnapshot}
  | {type: "snapshot-chunk"; id: string; content: string}
  | {type: "snapshot-end"; id: string}
  /** The text is too long to be searched. */
  | {type: "snapshot-skipped"; id: string; snapshot: DocumentSnapshot}
  | {type: "run"; id: string}
  | {type: "cancel"; id: string}
  /** The window is done with this event; the next one may follow. */
  | {type: "ack"; id: string; sequence: number}
  | {type: "dispose"}

export type MessageFromWorker =
  /** Without a root the session has failed, and its "complete" follows. */
  | {type: "ready"; id: string; root?: string}
  | {type: "snapshot-ack"; id: string}
  | {type: "event"; id: string; sequence: number; event: SearchEvent}
  | {type: "complete"; id: string; summary: SearchSummary}
  | {type: "process-start"; pid: number}
  | {type: "process-end"; pid: number}
