/**
 * Backends: scripts of plugins that run on the host, each in a process of its own. What such a script must
 * export and what it gets, and the messages between its process and the host.
 */
import type {ServiceRegion} from "../core/channels/region"

/** What a backend script exports. Several calls may run at the same time. */
export interface PluginBackend {
  run(method: string, payload: unknown, host: BackendHost): unknown
}

export interface PrepareOptions {
  /** Freeze the other windows without asking the user about unsaved texts. */
  silent?: boolean
  /** Only documents at these paths; default: all in the folder. */
  paths?: string[]
}

export interface OpenDocument {
  path: string
  revision: number
  /** The revision whose text is on disk. */
  persistedRevision: number
}

/** The global `Response` where there is one. */
type FetchResponse = typeof globalThis extends {Response: {prototype: infer Type}} ? Type : unknown

/** What a backend may ask of the host while it answers one request of a window. */
export interface BackendHost {
  /** A folder for the plugin's own files; the plugin creates it. */
  storageDir: string
  /** The window that has asked. */
  windowId: number
  serviceRegion: ServiceRegion
  /** The account's models, for plugins with the permission "model-service". */
  modelService?: {
    version: 1
    models(): Promise<unknown>
    start(request: unknown): Promise<unknown>
    get(requestId: unknown, accountId: unknown): Promise<unknown>
  }
  /** The tools of the window that has asked. */
  tools: {
    list(scope: unknown): Promise<unknown>
    call(request: unknown): Promise<unknown>
    cancel(requestId: string): Promise<void>
  }
  /** Texts under the system's own key store. They never appear in an error that the window sees. */
  secrets: {
    encrypt(text: string): Promise<string>
    decrypt(text: string): Promise<string>
  }
  /** As the global `fetch`, for HTTPS only and with the user's proxies; redirects are answered as they come. */
  fetch(url: unknown, options?: object): Promise<FetchResponse>
  documents: {
    list(): Promise<OpenDocument[]>
    /**
     * Runs an operation that changes files below a folder while the other windows that write there hold still.
     * It begins once their texts are settled.
     */
    withPrepared<Result>(
      folder: string,
      windowId: number,
      operation: () => Result | Promise<Result>,
      options?: PrepareOptions,
    ): Promise<Result>
  }
}

/** What the process of a backend is started with. */
export interface BackendStart {
  /** Path of the backend's script. */
  entry: string
  storageDir: string
  modelService: boolean
  /** The host's process: without it, the backend ends. */
  hostId: number
}

/** An answer; one with a text in `error` is a failure. */
export interface Outcome {
  value?: unknown
  error?: string
}

export type HostToBackend =
  | {
      type: "request"
      /** Names the call. */
      id: number
      windowId: number
      serviceRegion: ServiceRegion
      method: string
      payload: unknown
    }
  | ({type: "host-result"; id: number} & Outcome)

export type HostOperation =
  | "model-service"
  | "tools-list"
  | "tools-call"
  | "tools-cancel"
  | "encrypt"
  | "decrypt"
  | "documents"
  | "fetch"
  | "prepare"
  | "resume"

export interface HostOperationMessage {
  type: "host"
  /** Names the operation. */
  id: number
  /** The call during which the backend asks. */
  invocation: number
  /** Only with the operations that concern a window. */
  windowId?: number
  operation: HostOperation
  args: unknown[]
}

export type BackendToHost =
  | ({type: "result"; id: number} & Outcome)
  | HostOperationMessage
  /** The last words of a process that ends by an error which nobody caught. */
  | {type: "crash"; error: string}
