/*
 * Exercises the document lifecycle and the closing handshake of a window against a test page host
 * and real files on disk. Before each test a new host, page, API, lifecycle and record are built,
 * and the helpers read them from shared variables when called. The first group runs operations
 * directly through the lifecycle and watches what its adapters and error callback are told. The
 * second registers the handshake's callbacks on the record, closes the page's window and waits for
 * the result, since closing goes on in the background.
 */
import {readFile, writeFile} from "node:fs/promises"
import {beforeEach, describe, expect, it, vi} from "vitest"
import {eventually} from "../../../testing/eventually"
import {type PageBridge, startPageHost} from "../../../testing/page-host"
import {setDocumentRendererReady} from "../clients"
import {DocumentClient} from "./document-client"
import {createDocumentsApi} from "./documents-api"
import {initializeDocumentLifecycle} from "./handshake"
import {DocumentLifecycle} from "./lifecycle"
import type {WindowDocuments} from "./window-documents"

let host: ReturnType<typeof startPageHost>
let page: PageBridge
let record: WindowDocuments
let lifecycle: DocumentLifecycle
let path: string

/** An adapter that tells what happens to it. */
const adapter = (prepare: () => unknown = () => {}) => ({prepare: vi.fn(prepare), resume: vi.fn()})
const never = () => new Promise<never>(() => {})

beforeEach(async () => {
  host = startPageHost()
  page = host.openPage()
  const bridge = () => page as never
  const api = createDocumentsApi(bridge)
  lifecycle = new DocumentLifecycle(api, 50)
  // The handshake subscribes to the page only while `started` is false, so every test needs a
  // fresh record for its new page.
  record = {api, lifecycle, bridge, started: false}
  path = host.path("a.md")
  await writeFile(path, "one")
})

/**
 * The file on disk still holds "one" when the client edits. The adapter drains the client, so a
 * preparation waits for that edit.
 */
async function openWithEdit() {
  const client = new DocumentClient(record.api)
  await client.open(path)
  client.edit("one two")
  lifecycle.register({prepare: () => client.drain(), resume: () => {}})
  return client
}

describe("an operation on the window's documents", () => {
  it("starts after all edits are saved, and lets everybody go on", async () => {
    const client = await openWithEdit()
    const view = adapter()
    lifecycle.register(view)
    // The operation itself reads the disk, so "one" here would mean that it ran before the edit
    // was written.
    const textAtStart = await lifecycle.run("delete", () => readFile(path, "utf8"))
    expect(textAtStart).toBe("one two")
    expect(view.resume).toHaveBeenCalled()
    await eventually(() => expect(client.state.frozen).toBe(false))
    client.edit("one two three")
  })

  it("is given up when a view doesn't answer; the late one resumes", async () => {
    // The promise replaces this placeholder once the adapter's prepare is called, so `finish` has
    // an effect only after the run has begun.
    let finish = () => {}
    const late = adapter(() => new Promise<void>(resolve => (finish = resolve)))
    lifecycle.register(late)
    const operation = vi.fn()
    await expect(lifecycle.run("mode", operation)).rejects.toThrow("Document preparation timed out")
    expect(operation).not.toHaveBeenCalled()
    // Drops the resumes counted so far; the one expected below can then only come from the late
    // answer.
    late.resume.mockClear()
    finish()
    await eventually(() => expect(late.resume).toHaveBeenCalledOnce())
  })

  it("is tried once more when the user wants that, and cancels what waits behind it", async () => {
    let failures = 1
    lifecycle.register(
      adapter(() => {
        // The first call compares 1 > 0 and throws; the retry compares 0 > 0 and passes.
        if (failures-- > 0) throw new Error("not yet")
      }),
    )
    const asked = vi.fn(() => "retry" as const)
    lifecycle.onError = asked
    // Neither run is awaited yet, so the second is already waiting when the first one's
    // preparation fails.
    const first = lifecycle.run("mode", () => "done")
    const second = lifecycle.run("mode", () => "too")
    expect(await first).toBe("done")
    await expect(second).rejects.toThrow("Document operation cancelled")
    expect(asked).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({message: "not yet"}), {
      reason: "mode",
      paths: undefined,
      retryable: true,
    })
  })

  it("that fails itself is not repeated", async () => {
    // Answers "retry" on purpose: the operation must still run only once, because its own failure
    // is reported as not retryable.
    lifecycle.onError = vi.fn(() => "retry" as const)
    const operation = vi.fn(() => {
      throw new Error("disk full")
    })
    await expect(lifecycle.run("mode", operation)).rejects.toThrow("disk full")
    expect(operation).toHaveBeenCalledOnce()
    expect(lifecycle.onError).toHaveBeenCalledWith(
      expect.anything(),
      expect.objectContaining({retryable: false}),
    )
  })
})

describe("closing the window", () => {
  const close = () => page.window.close()

  it("hands over the last edits, lets the user decide and saves the window's state", async () => {
    const client = await openWithEdit()
    const order: string[] = []
    initializeDocumentLifecycle(
      () => true,
      reason => order.push(`finalize ${reason}`),
      waiting => order.push(`waiting ${waiting}`),
      async () => {
        // With this callback the handshake doesn't ask the host to resolve unsaved documents, so
        // saving and freezing are done here before it answers true.
        order.push("ask")
        await client.save()
        await record.api.freeze()
        return true
      },
      undefined,
      record,
    )
    await setDocumentRendererReady(record)
    close()
    await eventually(() => expect(page.window.isDestroyed).toBe(true))
    // No "waiting false" appears, as the lifecycle wasn't busy and nothing failed.
    expect(order).toEqual(["waiting true", "ask", "finalize close"])
    expect(await readFile(path, "utf8")).toBe("one two")
  })

  it("goes on working when the user cancels", async () => {
    const client = await openWithEdit()
    const view = adapter()
    lifecycle.register(view)
    const waiting = vi.fn()
    initializeDocumentLifecycle(
      () => true,
      undefined,
      waiting,
      () => false,
      undefined,
      record,
    )
    close()
    // The refusal makes the handshake throw; its cleanup resumes the lifecycle first and then
    // lifts the waiting state.
    await eventually(() => expect(waiting).toHaveBeenLastCalledWith(false))
    await eventually(() => expect(client.state.frozen).toBe(false))
    expect(page.window.isDestroyed).toBe(false)
    expect(view.resume).toHaveBeenCalled()
    expect(host.desktop.boxes).toEqual([])
  })

  it("lets an operation of the window's own come to its end, and is not called off by it", async () => {
    await openWithEdit()
    // Still running when the window closes, so the handshake has to wait for the lifecycle to be
    // idle before it prepares.
    const operation = lifecycle.run("mode", () => new Promise(resolve => setTimeout(resolve, 50)))
    initializeDocumentLifecycle(() => true, undefined, undefined, undefined, undefined, record)
    close()
    await operation
    await eventually(() => expect(page.window.isDestroyed).toBe(true))
    expect(await readFile(path, "utf8")).toBe("one two")
  })

  it("asks what to do about a view that hangs", async () => {
    await openWithEdit()
    lifecycle.register(adapter(never))
    // "discard" only ends the attempts to prepare; the documents are dropped by the callback above
    // it in the argument list. A retry would meet the same hanging adapter again.
    const decide = vi.fn(() => "discard" as const)
    initializeDocumentLifecycle(
      () => true,
      undefined,
      undefined,
      async () => {
        for (const {documentId} of await record.api.list())
          await record.api.discard(documentId, {skipConfirm: true})
        await record.api.freeze()
        return true
      },
      decide,
      record,
    )
    close()
    await eventually(() => expect(page.window.isDestroyed).toBe(true))
    expect(decide).toHaveBeenCalledOnce()
  })
})
