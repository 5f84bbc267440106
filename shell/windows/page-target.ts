import {waitingFiles} from "../bridge/messages"
import type {Commands, Parameters, Session} from "../browser/connection"
import {Emitter} from "../events"
import type {GuardConfig, GuardReport} from "./guard-report"

const guardWorld = "shell"
/** How long a page may take for a sign of life before it is left by force, in milliseconds. */
const patience = 3000

export interface PageScripts {
  /** Source of the script that gives application pages their `desktopBridge`. */
  bridge: string
  /** Source of the script that watches over every document. */
  guard: string
  /** Source of the script that hands on keys from frames with a process of their own. */
  frameKeys: string
}

interface DocumentSettings extends GuardConfig {
  /** Present for application pages. */
  bridge?: {address: string; dictionary: string; parameters: Record<string, string>}
}

/** Sends a command whose failure only means that the page is gone. */
function tell<Method extends keyof Commands>(
  session: Session,
  method: Method,
  ...parameters: Parameters<Method>
) {
  session.send(method, ...parameters).catch(() => {})
}

/** Puts the settings in the script's reach and nobody else's. */
const withConfig = (script: string, config: unknown) =>
  `{const shellConfig = ${JSON.stringify(config)};${script}\n}`

/** The page in a window, as the debugging protocol shows it: loading, and what its guard reports. */
export class PageTarget {
  readonly reports = new Emitter<[GuardReport]>()
  readonly loaded = new Emitter()
  /** The document that has loaded last. */
  #loadedDocument = ""
  /** The shell itself ends the page's process. */
  isBeingEnded = false
  hasCrashed = false
  /** Of the document that the browser itself is about to show: somebody reloads the page, or follows a link in a PDF. */
  destination?: string
  #scripts: string[] = []
  #guardContext?: number
  /** The shell has given it a document; before that it is an empty page that counts for nobody. */
  #hasDocument = false

  constructor(
    readonly id: string,
    readonly session: Session,
    private readonly scripts: PageScripts,
  ) {
    session.on("Inspector.targetCrashed", () => {
      this.hasCrashed = true
    })
    session.on("Page.frameStartedNavigating", ({frameId, navigationType, url}) => {
      if (frameId === id && !/samedocument/i.test(navigationType)) this.destination = url
    })
    session.on("Page.frameStoppedLoading", ({frameId}) => {
      if (frameId === id) this.destination = undefined
    })
    session.on("Page.frameNavigated", ({frame}) => {
      if (frame.id !== id) return
      this.askBeforeClosing()
      this.#tell("Page.resetNavigationHistory") // there is nothing to go back to
    })
    session.on("Page.lifecycleEvent", ({name, frameId, loaderId}) => {
      if (name !== "load" || frameId !== id || !this.#hasDocument) return
      this.#loadedDocument = loaderId
      this.loaded.emit()
    })
  }

  /**
   * Makes sure that a process answers for the page, if need be a new one with an empty page: a crashed or
   * hanging page can neither take settings nor be left.
   */
  async revive() {
    if (!this.#hasDocument) return // nothing has run in it yet
    if (!this.hasCrashed && !(await this.#answers())) {
      const crash = new Promise<void>(resolve => this.session.on("Inspector.targetCrashed", () => resolve()))
      this.isBeingEnded = true
      this.#tell("Page.crash")
      await crash
    }
    if (!this.hasCrashed) return
    this.#hasDocument = false
    await this.session.send("Page.navigate", {url: "about:blank"})
    this.hasCrashed = false
    this.isBeingEnded = false
  }

  /** Hears what the shell's scripts report from the page or a frame in it, and from the frames in there. */
  #hear(session: Session) {
    session.on("Runtime.bindingCalled", ({payload, executionContextId}) => {
      const report = JSON.parse(payload) as GuardReport
      if (report.type === "state") this.#guardContext = executionContextId
      this.reports.emit(report)
    })
    // The protocol would keep alive for us whatever the page logs.
    session.on("Runtime.consoleAPICalled", () =>
      tell(session, "Runtime.releaseObjectGroup", {objectGroup: "console"}),
    )
    session.on("Target.attachedToTarget", ({sessionId}) => {
      const frame = session.attached(sessionId)
      this.#hear(frame)
      tell(frame, "Page.enable")
      tell(frame, "Page.addScriptToEvaluateOnNewDocument", {
        source: this.scripts.frameKeys,
        worldName: guardWorld,
        runImmediately: true,
      })
    })
    tell(session, "Runtime.enable") // bindings need it
    tell(session, "Runtime.addBinding", {name: "shellReport", executionContextName: guardWorld})
    // Frames in the page's own process have its guard.
    tell(session, "Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: false,
      flatten: true,
      filter: [{type: "iframe"}],
    })
  }

  async #answers() {
    let timer: NodeJS.Timeout | undefined
    const timeout = new Promise<boolean>(resolve => {
      timer = setTimeout(resolve, patience, false)
    })
    const answer = this.session.send("Runtime.evaluate", {expression: "0"}).then(() => true)
    try {
      return await Promise.race([answer, timeout])
    } finally {
      clearTimeout(timer)
    }
  }

  /** Everything that must stand before the page's first document may run. Requests keep their order. */
  prepare() {
    this.#tell("Page.enable")
    this.#tell("Page.setLifecycleEventsEnabled", {enabled: true})
    this.#hear(this.session)
  }

  /** @param color shown where a document paints none, as "#rrggbb" */
  setBackground(color: string) {
    const [r, g, b] = [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16)) as [
      number,
      number,
      number,
    ]
    this.#tell("Emulation.setDefaultBackgroundColorOverride", {color: {r, g, b}})
  }

  /** For the documents that load from now on. */
  async setDocumentSettings({bridge, ...guard}: DocumentSettings) {
    const old = this.#scripts.splice(0)
    const add = async (source: string, worldName?: string) => {
      const {identifier} = await this.session.send("Page.addScriptToEvaluateOnNewDocument", {
        source,
        worldName,
      })
      this.#scripts.push(identifier)
    }
    await Promise.all([
      ...old.map(identifier => this.session.send("Page.removeScriptToEvaluateOnNewDocument", {identifier})),
      bridge && add(withConfig(this.scripts.bridge, bridge)),
      add(withConfig(this.scripts.guard, guard), guardWorld),
    ])
  }

  /** Resolves when the document is there; what it answers resolves when it has loaded. */
  async navigate(url: string): Promise<{load: Promise<void>}> {
    this.#hasDocument = true
    const {errorText, loaderId} = await this.session.send("Page.navigate", {url})
    if (errorText) throw new Error(`The page could not be loaded: ${errorText}`)
    return {load: this.#untilLoaded(loaderId)}
  }

  #untilLoaded(loaderId?: string) {
    return new Promise<void>(resolve => {
      if (!loaderId || this.#loadedDocument === loaderId) return resolve()
      const finish = () => {
        for (const stop of stops) stop()
        resolve()
      }
      // A page that dies meanwhile has its own event.
      const stops = [
        this.loaded.event(() => this.#loadedDocument === loaderId && finish()),
        this.session.on("Inspector.targetCrashed", finish),
      ]
    })
  }

  async evaluate<Value>(expression: string): Promise<Value> {
    const {result, exceptionDetails} = await this.session.send("Runtime.evaluate", {
      expression,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value as Value
  }

  /** The browser asks about closing a document only after the user acted in it, which this stands for. */
  askBeforeClosing() {
    this.#tell("Runtime.evaluate", {expression: "0", userGesture: true})
  }

  /** The paths of the files that the page's bridge waits for. */
  async filePaths(batch: number): Promise<string[]> {
    const objectGroup = `files ${batch}`
    const {result} = await this.session.send("Runtime.evaluate", {
      expression: `${waitingFiles}.get(${Number(batch)})`,
      objectGroup,
    })
    const files = await this.session.send("Runtime.getProperties", {
      objectId: result.objectId!,
      ownProperties: true,
    })
    const paths = files.result
      .filter(({name}) => /^\d+$/.test(name))
      .map(async ({value}) => (await this.session.send("DOM.getFileInfo", {objectId: value!.objectId!})).path)
    try {
      return await Promise.all(paths)
    } finally {
      this.#tell("Runtime.releaseObjectGroup", {objectGroup})
    }
  }

  /** Runs an expression where the guard runs, out of the page's reach. */
  async evaluateInGuard(expression: string) {
    await this.session.send("Runtime.evaluate", {expression, contextId: this.#guardContext})
  }

  #tell<Method extends keyof Commands>(method: Method, ...parameters: Parameters<Method>) {
    tell(this.session, method, ...parameters)
  }
}
