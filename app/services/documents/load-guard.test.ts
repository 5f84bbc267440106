/*
 * Checks how long a load may take, when the mark it leaves blocks the next one, and how a timeout
 * setting is rounded. The guards of a test share one map as their storage, as windows share
 * theirs. The order of the tests counts: the first load uses up the extra start time, so later
 * ones have just their own second.
 */
import {beforeEach, expect, it, vi} from "vitest"
import {eventually} from "../../../testing/eventually"
import {clampLoadTimeout, DocumentLoadGuard} from "./load-guard"

let entries: Map<string, string>
const guard = (path = "/a.md", seconds = 1) =>
  new DocumentLoadGuard(path, seconds, {
    getItem: key => entries.get(key) ?? null,
    setItem: (key, value) => void entries.set(key, value),
    removeItem: key => void entries.delete(key),
  })

beforeEach(() => {
  entries = new Map()
})

it("gives the first load of a page the time that the application takes to start", async () => {
  vi.useFakeTimers()
  // The limit is 1 + 10 = 11 seconds here, so a load of 9 seconds passes.
  const slow = guard().run(() => new Promise(resolve => setTimeout(resolve, 9000, "text")))
  await vi.advanceTimersByTimeAsync(9000)
  expect(await slow).toBe("text")
  vi.useRealTimers()
})

it("keeps a document that hung the window from loading by itself", async () => {
  vi.useFakeTimers()
  const hanging = guard().run(() => new Promise(() => {}))
  const failure = expect(hanging).rejects.toThrow("Document loading exceeded 1 seconds")
  await vi.advanceTimersByTimeAsync(1000)
  await failure
  vi.useRealTimers()

  await expect(guard().run(() => "text")).rejects.toMatchObject({kind: "blocked"})
  // Forcing skips the look at the old mark and writes its own over it; success removes that one,
  // so the next load needs no force.
  expect(await guard().run(() => "text", true)).toBe("text")
  expect(await guard().run(() => "again")).toBe("again")
})

it("lets several windows load a document at once", async () => {
  const held = new Set<string>()
  vi.stubGlobal("navigator", {
    locks: {
      query: async () => ({held: [...held].map(name => ({name}))}),
      async request(name: string, _options: LockOptions, work: () => Promise<void>) {
        held.add(name)
        await work()
        held.delete(name)
      },
    },
  })
  let finish = (_text: string) => {}
  const first = guard().run(() => new Promise<string>(resolve => (finish = resolve)))
  await eventually(() => expect(entries.size).toBe(1))
  expect(await guard().run(() => "second")).toBe("second")
  finish("first")
  expect(await first).toBe("first")
  // A mark without its window is that of a crash.
  entries.set(guard().key, `${Date.now()}-0`)
  await eventually(() => expect(held.size).toBe(0))
  await expect(guard().run(() => "text")).rejects.toMatchObject({kind: "blocked"})
  // One whose window ends its load meanwhile is not.
  const next = guard().run(() => "text")
  // The first reading of the mark has already happened; the second, 200 ms later, finds none.
  entries.clear()
  expect(await next).toBe("text")
  vi.unstubAllGlobals()
})

it("doesn't block after other failures and after leaving", async () => {
  await expect(
    guard().run(() => {
      throw new Error("missing")
    }),
  ).rejects.toThrow("missing")
  const left = guard()
  const loading = left.run(() => new Promise(() => {}))
  // The run is still looking for an old mark, so its check() throws before the load is called, and
  // the mark set in between is removed again.
  left.cancel()
  await expect(loading).rejects.toMatchObject({name: "AbortError"})
  expect(entries.size).toBe(0)
})

it.each([
  [0, 1],
  [0.4, 1],
  [2.5, 3],
  [500, 120],
  ["10", 3],
])("takes %s as %i seconds", (value, seconds) => expect(clampLoadTimeout(value)).toBe(seconds))
