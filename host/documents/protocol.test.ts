import {mkdir, readFile, rm, writeFile} from "node:fs/promises"
import {join} from "node:path"
import {beforeEach, describe, expect, it, vi} from "vitest"
import {closeCancelled, type DocumentState} from "../../packages/core"
import type {PreparationRequest} from "../../packages/core/channels/documents"
import * as documents from "../../packages/core/channels/documents"
import {eventually} from "../../testing/eventually"
import {createStandInShell, type StandInWindow} from "../../testing/stand-in-shell"
import {createIpc} from "../ipc"
import {createDocuments, type DocumentProtocol, type DocumentService, registerDocumentIpc} from "."

let desktop: ReturnType<typeof createStandInShell>
let service: DocumentService
let protocol: DocumentProtocol
let path: string

const onDisk = () => readFile(path, "utf8")
const ask = (window: StandInWindow, channel: {name: string}, ...args: unknown[]) =>
  desktop.invoke(window, channel.name, ...args)
const messages = (window: StandInWindow, channel: {name: string}) =>
  window.messages.filter(message => message.channel === channel.name)

/** A window whose page has the document open, with unsaved text, and answers preparations as told. */
async function openWindow(prepare: (request: PreparationRequest) => Promise<void> | void = () => {}) {
  const window = desktop.createWindow()
  protocol.guardWindowClose(window as never)
  window.onMessage = async (channel, request: PreparationRequest) => {
    if (channel !== documents.prepare.name) return
    try {
      await prepare(request)
      await ask(window, documents.prepared, request.id)
    } catch (error) {
      await ask(window, documents.prepared, request.id, error as Error)
    }
  }
  await ask(window, documents.ready)
  const state = (await ask(window, documents.open, path)) as DocumentState
  await type(window, state)
  return {window, ...state}
}

async function type(window: StandInWindow, {documentId, pathEpoch, leaseEpoch}: DocumentState) {
  const {revision} = service.list(window.id)[0]!
  const batches = [[{from: 0, to: 0, insert: "new "}]]
  const request = {documentId, pathEpoch, leaseEpoch, baseRevision: revision, batches}
  await ask(window, documents.patch, {...request, operationId: `${window.id} ${revision}`})
}

/** The setting by which the host decides about text that no page looks after. */
async function setAutosave(autoSave: boolean) {
  const folder = join(desktop.userData, "appConfig")
  await mkdir(folder, {recursive: true})
  await writeFile(join(folder, "settings.json"), JSON.stringify({"editor.preferences": {autoSave}}))
}

const isClosed = (window: StandInWindow) => eventually(() => expect(window.isDestroyed).toBe(true))
const boxShown = (count = 1) => eventually(() => expect(desktop.boxes).toHaveLength(count))

beforeEach(async () => {
  desktop = createStandInShell()
  const {shell} = desktop
  const ipc = createIpc(shell.bridge, shell.windows, (_channel, _sender, answer) => answer())
  const created = createDocuments({
    shell,
    ipc,
    bringUp: window => window.show(),
    beforeQuit: async () => {},
  })
  service = created.documentService
  protocol = created.protocol
  protocol.guardQuit()
  registerDocumentIpc({...created, shell, ipc, onReady: () => {}})
  path = join(desktop.userData, "a.md")
  await writeFile(path, "text")
  await setAutosave(false)
})

describe("closing a window", () => {
  it("waits for the page, which is asked once", async () => {
    const {window, documentId} = await openWindow(async () => {
      await ask(window, documents.save, documentId)
      await ask(window, documents.freeze)
    })
    window.close()
    window.close()
    expect(window.isDestroyed).toBe(false)
    await isClosed(window)
    expect(messages(window, documents.prepare)).toHaveLength(1)
    expect(await onDisk()).toBe("new text")
  })

  it("returns to normal work without a word when the user cancels", async () => {
    const {window, ...state} = await openWindow(async () => {
      await ask(window, documents.freeze)
      await ask(window, documents.cancel)
      throw closeCancelled()
    })
    window.close()
    await eventually(() => expect(messages(window, documents.resume)).not.toHaveLength(0))
    await type(window, state)
    expect(desktop.boxes).toHaveLength(0)
    window.close()
    await eventually(() => expect(messages(window, documents.prepare)).toHaveLength(2))
  })

  it("offers a way out when the page fails, and tries again", async () => {
    let attempts = 0
    const {window, documentId} = await openWindow(async () => {
      if (!attempts++) throw new Error("The editor is stuck")
      await ask(window, documents.freeze)
      if (attempts === 2) return // "Document changed after preparation"
      await ask(window, documents.save, documentId)
    })
    desktop.answerBox = () => "Try again"
    window.close()
    await isClosed(window)
    expect(desktop.boxes.map(({message}) => message)).toEqual([
      "The editor is stuck",
      "Document changed after preparation; operation cancelled",
    ])
    expect(await onDisk()).toBe("new text")
  })

  it("closes without saving only when told so", async () => {
    const {window} = await openWindow(() => Promise.reject(new Error("stuck")))
    desktop.answerBox = () => "Don't save and close"
    window.close()
    await isClosed(window)
    expect(await onDisk()).toBe("text")
    expect(service.list()).toEqual([])
  })

  it.each(["dead", "recovering", "dying"])("asks for a %s page itself", async state => {
    const {window} = await openWindow(() => new Promise(() => {}))
    if (state !== "dying") window.killPage()
    if (state === "recovering") await window.loadHtml("Folivant needs to recover")
    desktop.answerBox = () => "Save"
    window.close()
    if (state === "dying") window.killPage()
    await isClosed(window)
    expect(desktop.boxes).toHaveLength(1)
    expect(await onDisk()).toBe("new text")
  })

  it("does what the user answers, though the window comes back with another page to ask", async () => {
    const {window} = await openWindow()
    window.killPage()
    desktop.answerBox = async () => {
      window.killPage()
      await window.loadPage("app/index.html")
      await ask(window, documents.ready)
      await ask(window, documents.open, path)
      return "Save"
    }
    window.close()
    await isClosed(window)
    expect(desktop.boxes).toHaveLength(1)
    expect(await onDisk()).toBe("new text")
  })
})

describe("a page that comes back after a crash", () => {
  it("finds its text, and its earlier openings don't count", async () => {
    const {window, documentId} = await openWindow()
    await ask(window, documents.freeze)
    window.killPage()
    await window.loadPage("app/index.html")
    expect(await ask(window, documents.open, path)).toMatchObject({
      frozen: false,
      documentId,
      content: "new text",
      writable: true,
    })
    await ask(window, documents.release, documentId, true)
    expect(service.list()).toEqual([])
  })
})

describe("with autosave, text that no page looks after", () => {
  const leave = {
    "a dead page": (window: StandInWindow) => window.killPage(),
    "a vanished window": (window: StandInWindow) => window.destroy(),
  }
  it.each(Object.entries(leave))("is saved at once for %s", async (_, lose) => {
    await setAutosave(true)
    const {window} = await openWindow()
    lose(window)
    await eventually(async () => expect(await onDisk()).toBe("new text"))
    await eventually(() => expect(service.list()).toEqual([]))
  })

  it.each(["close", "quit"])("needs no question to %s", async end => {
    await setAutosave(true)
    const {window} = await openWindow(() => new Promise(() => {}))
    if (end === "close") window.close()
    else desktop.shell.app.quit()
    window.killPage()
    await isClosed(window)
    expect(await onDisk()).toBe("new text")
  })
})

describe("quitting", () => {
  it("asks for text whose window has vanished, and keeps it when cancelled", async () => {
    const {window} = await openWindow()
    window.destroy()
    desktop.answerBox = () => "Cancel"
    desktop.shell.app.quit()
    await boxShown()
    await eventually(() => expect(service.list()[0]!.writerId).toBeNull())
    expect(desktop.hasQuit).toBe(false)

    desktop.answerBox = () => "Save"
    await eventually(() => {
      desktop.shell.app.quit()
      expect(desktop.hasQuit).toBe(true)
    })
    expect(await onDisk()).toBe("new text")
  })

  it("lets every window edit again when one refuses", async () => {
    const settle = async ({window, documentId}: {window: StandInWindow; documentId: string}) => {
      await ask(window, documents.save, documentId)
      await ask(window, documents.freeze)
    }
    const first: Awaited<ReturnType<typeof openWindow>> = await openWindow(() => settle(first))
    const second = await openWindow(() => Promise.reject(closeCancelled()))
    desktop.shell.app.quit()
    await eventually(() => expect(messages(first.window, documents.resume)).not.toHaveLength(0))
    await eventually(() => expect(service.list().some(({frozen}) => frozen)).toBe(false))
    expect([desktop.hasQuit, first.window.isDestroyed, second.window.isDestroyed]).toEqual([
      false,
      false,
      false,
    ])
    await type(first.window, first)
  })
})

describe("resolving unsaved documents", () => {
  it("saves without a box when autosave is on, and asks about a missing file all the same", async () => {
    const {window, ...state} = await openWindow()
    expect(await ask(window, documents.resolve, "mode", true)).toBe(true)
    expect(await onDisk()).toBe("new text")
    await type(window, state)

    await rm(path)
    await service.refresh(path)
    desktop.answerBox = ({title}) => (title === "Unsaved changes" ? "Save" : "Cancel")
    expect(await ask(window, documents.resolve, "delete", true)).toBe(true)
    expect(await onDisk()).toBe("new new text")
  })

  it("speaks the language of the window, and where none asks, that of the latest one", async () => {
    const [{window: chinese}, {window: english}] = [await openWindow(), await openWindow()]
    const {looks} = desktop.shell.dialogs
    looks.set(chinese as never, {language: "zh-CN", colorScheme: "light"})
    looks.set(english as never, {language: "en", colorScheme: "light"})
    desktop.answerBox = ({buttons}) => buttons.at(-1)!
    await ask(chinese, documents.resolve, "mode", false)
    await ask(english, documents.resolve, "mode", false)
    for (const window of [chinese, english]) window.destroy()
    desktop.shell.app.quit()
    await boxShown(3)
    expect(desktop.boxes.map(({title}) => title)).toEqual([
      "未保存的修改",
      "Unsaved changes",
      "Unsaved changes",
    ])
  })

  it("asks whoever moves or deletes a file for the text that a vanished window left there", async () => {
    const {window} = await openWindow()
    window.destroy()
    const asking = desktop.createWindow() as never
    const remove = () =>
      protocol.settleOtherWriters(path, asking, () => service.deleteResource(path, () => rm(path)))
    desktop.answerBox = () => "Cancel"
    await expect(remove()).rejects.toThrow("cancelled by user")
    expect(service.list()[0]).toMatchObject({content: "new text", writerId: null})
    desktop.answerBox = () => "Discard changes"
    await remove()
    expect(service.list()).toEqual([])
  })

  it("holds other writers still during an operation on their folder", async () => {
    const {window} = await openWindow()
    const operation = () =>
      protocol.prepareOtherWriters(desktop.userData, -1, async () => service.list()[0]!.frozen, {
        silent: true,
      })
    expect(await operation()).toBe(true)
    expect(service.list()[0]!.frozen).toBe(false)
    await ask(window, documents.freeze)
    await expect(operation()).rejects.toThrow("Another window is preparing")
  })
})

describe("quitting for an update", () => {
  it("settles each window once, and lets all go on when the last step fails", async () => {
    const {window, documentId} = await openWindow(async () => {
      await ask(window, documents.save, documentId)
      await ask(window, documents.freeze)
    })
    const fails = protocol.quitAfter("update", async () => () => Promise.reject(new Error("no installer")))
    await expect(fails).rejects.toThrow("no installer")
    expect(desktop.boxes).toHaveLength(0)
    expect(service.list(window.id)[0]).toMatchObject({frozen: false})

    const lastStep = vi.fn(async () => {})
    await protocol.quitAfter("update", async () => lastStep)
    expect(lastStep).toHaveBeenCalledOnce()
    expect(messages(window, documents.prepare)).toHaveLength(2)
    expect(await onDisk()).toBe("new text")
  })
})
