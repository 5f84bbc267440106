import {readFile, writeFile} from "node:fs/promises"
import {beforeEach, expect, it, vi} from "vitest"
import {eventually} from "../../../testing/eventually"
import {type PageBridge, startPageHost} from "../../../testing/page-host"
import {revealTextLocation} from "../navigation"
import {PluginDocument} from "./plugin-document"
import {documentLifecycle} from "./window-documents"

let host: ReturnType<typeof startPageHost>
let page: PageBridge
let path: string

/** An editing surface that shows what it is told. */
function createSurface() {
  const surface = {
    text: "",
    writable: false,
    errors: [] as unknown[],
    changed(text: string, writable: boolean) {
      Object.assign(surface, {text, writable})
    },
    // `flush` reaches this through `PluginDocument.prepare`, so the text shown at that moment is
    // taken before the client drains and the save begins.
    prepare: () => surface.document.capture(surface.text),
    resume: vi.fn(),
    error: (error: unknown) => void surface.errors.push(error),
    reveal: vi.fn(() => true),
    type(text: string) {
      surface.text = text
      surface.document.change(text)
    },
    document: undefined as unknown as PluginDocument,
  }
  // Surface and document need each other, so the field is filled in only now. The constructor
  // merely keeps its options and calls none of the methods above.
  surface.document = new PluginDocument(surface)
  return surface
}

beforeEach(async () => {
  host = startPageHost()
  page = host.openPage()
  Object.assign(globalThis, {desktopBridge: page})
  path = host.path("code.ts")
  await writeFile(path, "one")
})

const onDisk = () => readFile(path, "utf8")

it("shows the text, saves by itself and follows changes from elsewhere", async () => {
  const surface = createSurface()
  await surface.document.open(path)
  expect(surface).toMatchObject({text: "one", writable: true})
  surface.type("two")
  await eventually(async () => expect(await onDisk()).toBe("two"))

  await writeFile(path, "outside")
  await host.documentService.refresh(path)
  await eventually(() => expect(surface.text).toBe("outside"))
  // `whenDocumentSettled` resumes the surface from a timer, so this call may come later than the
  // new text.
  await eventually(() => expect(surface.resume).toHaveBeenCalled())
  surface.type("typed outside")
  await surface.document.flush()
  expect(await onDisk()).toBe("typed outside")
  expect(surface.errors).toEqual([])
})

it("lets nobody write in a file that is no text", async () => {
  // The byte 0xff occurs nowhere in valid UTF-8.
  await writeFile(path, Buffer.from([0xff, 0xfe, 0x61]))
  const surface = createSurface()
  await surface.document.open(path)
  expect(surface.writable).toBe(false)
  // While the surface is read-only, `PluginSurface.resume` returns without calling the option.
  surface.document.resume()
  expect(surface.resume).not.toHaveBeenCalled()
})

it("leaves its last edits with the host when it goes, and saves them if the user wants that", async () => {
  documentLifecycle.autoSave = () => false
  const surface = createSurface()
  await surface.document.open(path)
  surface.type("kept")
  const {documentId} = surface.document.client.state
  surface.document.dispose()
  await eventually(() => expect(page.requests.at(-1)).toBe("documents/release"))
  expect(host.documentService.versions(documentId, page.window.id)).toEqual({disk: "one", current: "kept"})
  expect(await onDisk()).toBe("one")

  documentLifecycle.autoSave = () => true
  const next = createSurface()
  // The disk still holds "one" here, so "kept" can only come from the host.
  await next.document.open(path)
  expect(next.text).toBe("kept")
  next.document.dispose()
  await eventually(async () => expect(await onDisk()).toBe("kept"))
})

it("reveals search results that still fit its text", async () => {
  const surface = createSurface()
  await surface.document.open(path)
  const range = {start: 0, end: 1, normalizedStart: 0, normalizedEnd: 1}
  // The surface's `reveal` always answers true, so neither refusal can come from it. For the other
  // path, `navigate` stops at `samePath`.
  expect(await revealTextLocation({path, ...range, end: -1})).toBe(false)
  expect(await revealTextLocation({path: "/elsewhere.ts", ...range})).toBe(false)
  expect(await revealTextLocation({path, ...range})).toBe(true)
  surface.type("two")
  // The path still fits, so `navigate` gets past its first check, and a stale range rejects
  // instead of answering false.
  await expect(revealTextLocation({path, ...range})).rejects.toThrow("SEARCH_RESULT_STALE")
  surface.document.dispose()
})
