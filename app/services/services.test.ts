import {afterEach, describe, expect, it, vi} from "vitest"
import * as documents from "../../packages/core/channels/documents"
import * as tools from "../../packages/core/channels/host-tools"
import * as search from "../../packages/core/channels/search"
import {eventually} from "../../testing/eventually"
import {PageBridge} from "../../testing/page-host"
import {createStandInShell} from "../../testing/stand-in-shell"
import {subscribeSharedChannel} from "./bridge"
import {desktop} from "./desktop"
import {EventBus} from "./events"
import {createSearchClient, registerHostTools, type SearchTransport, splitTopLevelCommas} from "./search"

const createPage = () => {
  const shell = createStandInShell()
  const page = new PageBridge(shell, shell.createWindow())
  Object.assign(globalThis, {desktopBridge: page})
  return page
}

afterEach(() => void Reflect.deleteProperty(globalThis, "desktopBridge"))

it("loads in a page without a bridge; only calls fail, and logging not even then", async () => {
  desktop.loggingApi.record("info", "test")
  await expect(desktop.fsApi.exists("/a")).rejects.toThrow("Desktop bridge is not available")
  // The file call above rejects, while a search throws at once, because it subscribes before it
  // returns its session.
  expect(() => desktop.searchApi.searchText({root: "/", pattern: "x"}, () => {})).toThrow(
    "Desktop search is unavailable",
  )
})

it("shares one bridge listener, and a failing subscriber harms nobody", async () => {
  // The broken subscriber's error comes out of a timer. Fake timers hold it back until the test
  // runs them and can expect the rejection.
  vi.useFakeTimers()
  const page = createPage()
  const heard = vi.fn()
  const stops = [
    subscribeSharedChannel(page as never, documents.changed, () => {
      throw new Error("broken subscriber")
    }),
    subscribeSharedChannel(page as never, documents.changed, (_event, state) => heard(state)),
  ]
  const listeners = page.listeners.get(documents.changed.name)!
  expect(listeners.size).toBe(1)
  page.deliver(documents.changed.name, "state")
  expect(heard).toHaveBeenCalledExactlyOnceWith("state")
  await expect(vi.runAllTimersAsync()).rejects.toThrow("broken subscriber")
  vi.useRealTimers()
  // Each stop is called twice, as a second call must do no harm.
  for (const stop of [...stops, ...stops]) stop()
  expect(listeners.size).toBe(0)
})

describe("a search", () => {
  /** A host that the test plays: its requests in order, and a way to send events. */
  function createClient(prepare?: () => Promise<void>) {
    // Holds the names of the requests, and "unsubscribed" when the client lets go of the channel,
    // in the order in which they came.
    const sent: string[] = []
    let deliver = (_message: search.SearchMessage) => {}
    const client = createSearchClient(
      {
        invoke: (async ({name}) => sent.push(name)) as SearchTransport["invoke"],
        subscribe(_channel, callback) {
          deliver = callback as never
          return () => sent.push("unsubscribed")
        },
      },
      prepare,
    )
    // The wrapper looks `deliver` up at each call; handing out the variable itself would give the
    // empty function that it holds before a search subscribes.
    return {client, sent, deliver: (message: search.SearchMessage) => deliver(message)}
  }
  const summary: search.SearchSummary = {status: "completed", resultCount: 1, limitHit: false, elapsedMs: 5}

  it("acknowledges each event when the listener is done with it", async () => {
    const {client, sent, deliver} = createClient()
    // Each call of the listener replaces `finish`, so it ends the work on the latest event.
    let finish = () => {}
    const session = client.searchText(
      {root: "/", pattern: "x"},
      () => new Promise<void>(resolve => (finish = resolve)),
    )
    await eventually(() => expect(sent).toEqual([search.startSearch.name]))
    // Carries another session's id, so it is dropped before it reaches the listener.
    deliver({id: "another", sequence: 1, event: {type: "results", matches: []}})
    deliver({id: session.id, sequence: 1, event: {type: "results", matches: []}})
    // The listener's promise is still pending here, and the acknowledgement waits for it.
    expect(sent).not.toContain(search.acknowledgeSearch.name)
    finish()
    await eventually(() => expect(sent).toContain(search.acknowledgeSearch.name))
    deliver({id: session.id, sequence: 2, event: {type: "complete", summary}})
    // By now `finish` belongs to the complete event, since delivering calls the listener at once.
    // The completion waits for the listener on this last event too.
    finish()
    expect(await session.completion).toEqual(summary)
  })

  it("that is cancelled while edits are handed over never starts", async () => {
    let finish = () => {}
    const {client, sent} = createClient(() => new Promise(resolve => (finish = resolve)))
    const session = client.searchText({root: "/", pattern: "x"}, () => {})
    session.cancel()
    // Settles although the preparation is still hanging.
    expect((await session.completion).status).toBe("cancelled")
    finish()
    // One microtask is enough: finishing the preparation has queued the rest of the start first,
    // which sees the cancellation and returns.
    await Promise.resolve()
    expect(sent).toEqual(["unsubscribed"])
  })

  it("fails with the reason when it can't start", async () => {
    const {client} = createClient(async () => {
      throw new Error("Document is read-only in this window")
    })
    const heard = vi.fn()
    const {completion} = client.searchText({root: "/", pattern: "x"}, heard)
    expect(await completion).toMatchObject({
      status: "failed",
      message: "Document is read-only in this window",
    })
    // The listener gets the same summary as the completion, reason included.
    expect(heard).toHaveBeenCalledWith({type: "complete", summary: await completion})
  })
})

it("answers host tools, but not those that the host gave up", async () => {
  const page = createPage()
  const sent = vi.spyOn(page, "send")
  const stop = registerHostTools(({id}, signal) => {
    if (id === "bad") throw new Error("No such tool")
    return id === "slow" ? new Promise(resolve => signal.addEventListener("abort", resolve)) : "tools"
  })
  for (const id of ["good", "bad", "slow"]) page.deliver(tools.toolRequest.name, {id})
  page.deliver(tools.toolCancel.name, "slow")
  // Three requests, two answers: the cancelled one sends nothing.
  await eventually(() => expect(sent).toHaveBeenCalledTimes(2))
  const results = sent.mock.calls.map(([, result]) => result)
  expect(results).toContainEqual({id: "good", value: "tools"})
  expect(results).toContainEqual({id: "bad", error: "No such tool"})
  stop()
})

it("splits glob lists at their outer commas", () => {
  // The comma in {md,txt} stands at depth 1 and stays. The doubled comma gives an empty piece,
  // which is dropped. The stray closing brace leaves the depth at 0, so the comma behind "a}b"
  // still splits.
  expect(splitTopLevelCommas(" *.{md,txt}, notes/** ,,a}b,c")).toEqual(["*.{md,txt}", "notes/**", "a}b", "c"])
  expect(splitTopLevelCommas("")).toEqual([])
})

describe("the event bus", () => {
  it("calls everybody and then tells of all failures", async () => {
    const bus = new EventBus<{change: number}>()
    const heard: number[] = []
    bus.on("change", () => Promise.reject(new Error("later")))
    bus.once("change", () => {
      throw new Error("now")
    })
    // Registered after both failing handlers, so hearing the 1 shows that their errors stop
    // nobody.
    bus.on("change", value => heard.push(value))
    await expect(bus.emit("change", 1)).rejects.toMatchObject({
      message: 'EventBus.emit("change") had 2 handler error(s).',
      causes: [{message: "later"}, {message: "now"}],
    })
    // Three handlers were registered; the one for a single call is gone although it threw, which
    // leaves two.
    expect(bus.count("change")).toBe(2)
    expect(heard).toEqual([1])
  })
})
