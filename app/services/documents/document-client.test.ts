import {readFile, writeFile} from "node:fs/promises"
import {beforeEach, describe, expect, it, vi} from "vitest"
import {codedError} from "../../../packages/core"
import * as documents from "../../../packages/core/channels/documents"
import {eventually} from "../../../testing/eventually"
import {type Interference, type PageBridge, startPageHost} from "../../../testing/page-host"
import {fsApi} from "../clients"
import {DocumentClient} from "./document-client"
import {documentsApi} from "./documents-api"

let host: ReturnType<typeof startPageHost>
let page: PageBridge
let path: string

const showPage = (bridge: PageBridge) => {
  page = bridge
  Object.assign(globalThis, {desktopBridge: bridge})
}
const onDisk = () => readFile(path, "utf8")
const hostText = (client: DocumentClient) =>
  host.documentService.versions(client.state.documentId, page.window.id).current
const insert = (client: DocumentClient, at: number, text: string) =>
  client.editChanges([[{from: at, to: at, insert: text}]])

const isEdit = (channel: string) => channel === documents.patch.name || channel === documents.edit.name
const whenEditing =
  (interfere: Interference): Interference =>
  (channel, args, ask) =>
    isEdit(channel) ? interfere(channel, args, ask) : ask()
const refuse = whenEditing(async () => {
  throw new Error("Connection lost")
})
const loseAnswer = whenEditing(async (_channel, _args, ask) => {
  await ask()
  throw new Error("Connection lost")
})
const workAgain: Interference = (_channel, _args, ask) => ask()

async function open() {
  const client = new DocumentClient(documentsApi)
  client.setRendered(await client.open(path))
  return client
}

beforeEach(async () => {
  host = startPageHost()
  showPage(host.openPage())
  path = host.path("a.md")
  await writeFile(path, "one")
})

describe("typing", () => {
  it("reaches the disk, many keys in one request", async () => {
    const client = await open()
    for (const key of " two") insert(client, client.text.length, key)
    expect(client.dirty).toBe(true)
    await client.save()
    expect(await onDisk()).toBe("one two")
    expect(client.dirty).toBe(false)
    expect(page.countOf(documents.patch)).toBe(1)
  })

  it("takes the changes of several carets at once", async () => {
    const client = await open()
    client.editChanges([
      [
        {from: 0, to: 0, insert: "aa"},
        {from: 3, to: 3, insert: "b"},
      ],
    ])
    await client.save()
    expect(await onDisk()).toBe("aaoneb")
  })

  it("changes nothing when a change is invalid", async () => {
    const client = await open()
    expect(() => client.editChanges([[{from: 9, to: 9, insert: "x"}]])).toThrow("Invalid document changes")
    expect(client.text).toBe("one")
    expect(client.dirty).toBe(false)
  })

  it("goes as whole texts to a host that knows no patches", async () => {
    page.interfere = async (channel, _args, ask) => {
      if (channel === documents.patch.name) throw codedError("NO_HANDLER", `Nothing answers "${channel}"`)
      return ask()
    }
    const client = await open()
    for (const text of ["!", "?"]) {
      insert(client, client.text.length, text)
      await client.drain()
    }
    expect(hostText(client)).toBe("one!?")
    expect(page.countOf(documents.patch)).toBe(1)
  })
})

describe("a failed request", () => {
  it.each([
    ["was refused", refuse],
    ["lost its answer", loseAnswer],
  ])("that %s is made good, with and without further typing", async (_, trouble) => {
    for (const more of ["", " three"]) {
      await writeFile(path, "one")
      const client = await open()
      const before = client.text
      insert(client, before.length, " two")
      page.interfere = trouble
      await expect(client.drain()).rejects.toThrow("Connection lost")
      page.interfere = workAgain
      if (more) insert(client, client.text.length, more)
      await client.save()
      expect(await onDisk()).toBe(`${before} two${more}`)
      await client.discard({skipConfirm: true})
    }
  })

  it.each([
    ["refused", refuse],
    ["lost", loseAnswer],
  ])("%s before a rename doesn't stop later typing", async (_, trouble) => {
    const client = await open()
    insert(client, 3, " two")
    page.interfere = trouble
    await expect(client.drain()).rejects.toThrow("Connection lost")
    page.interfere = workAgain
    // The host moves saved documents only.
    await documentsApi.save(client.state.documentId)
    const moved = host.path("b.md")
    expect(await fsApi.move(path, moved)).toMatchObject({success: true})
    await eventually(() => expect(client.state.path).toBe(moved))
    insert(client, client.text.length, " three")
    await client.save()
    expect(await readFile(moved, "utf8")).toBe("one two three")
  })

  it("comes with every notice as text, though the host leaves out what the window has", async () => {
    const client = await open()
    const texts: string[] = []
    const stop = documentsApi.onChange(({content}) => texts.push(content))
    insert(client, 3, " two")
    page.interfere = loseAnswer
    await expect(client.drain()).rejects.toThrow("Connection lost")
    page.interfere = workAgain
    const {snapshot} = await documentsApi.save(client.state.documentId)
    expect(snapshot.content).toBe("one two")
    await eventually(() => expect(texts.at(-1)).toBe("one two"))
    expect(texts).not.toContain(undefined)
    stop()
  })

  it("doesn't hold the document when the answer never comes", async () => {
    vi.useFakeTimers({toFake: ["setTimeout", "clearTimeout"], shouldAdvanceTime: true})
    try {
      const client = await open()
      insert(client, 3, " two")
      page.interfere = whenEditing(() => new Promise(() => {}))
      const drained = expect(client.drain()).rejects.toThrow("did not answer")
      await vi.advanceTimersByTimeAsync(31_000)
      await drained
      page.interfere = workAgain
      await client.save()
      expect(await onDisk()).toBe("one two")
    } finally {
      vi.useRealTimers()
    }
  })
})

it("goes on after edits that never arrived were discarded", async () => {
  const client = await open()
  insert(client, 3, " two")
  page.interfere = refuse
  await expect(client.drain()).rejects.toThrow("Connection lost")
  page.interfere = workAgain
  await client.discard({skipConfirm: true})
  client.setRendered(client.text)
  insert(client, 3, "!")
  await client.save()
  expect(await onDisk()).toBe("one!")
})

describe("a change from elsewhere", () => {
  const changeOutside = async (text: string) => {
    await writeFile(path, text)
    await host.documentService.refresh(path)
  }

  it("is adopted when nothing is pending, and must be shown before typing goes on", async () => {
    const client = await open()
    await changeOutside("outside")
    await eventually(() => expect(client.text).toBe("outside"))
    expect(client.needsBinding).toBe(true)
    client.setRendered(client.text)
    insert(client, 0, "typed ")
    await client.save()
    expect(await onDisk()).toBe("typed outside")
  })

  /** Both texts are there for the user to choose. */
  async function expectConflict(client: DocumentClient, current: string) {
    await client.drain()
    // A watcher tells of one change more than once.
    await host.documentService.refresh(path)
    expect(client.state.resourceState).toBe("conflict")
    const {documentId} = client.state
    expect(host.documentService.versions(documentId, page.window.id)).toEqual({disk: "outside", current})
    await expect(client.save()).rejects.toThrow()
    expect(await onDisk()).toBe("outside")
    await client.save(true)
    expect(await onDisk()).toBe(current)
  }

  it("is set beside what the user types on the old text, before the window shows the new one", async () => {
    const client = await open()
    await changeOutside("halfway")
    await changeOutside("outside")
    await eventually(() => expect(client.text).toBe("outside"))
    client.edit("one")
    expect(client.dirty).toBe(false)
    insert(client, 3, " two")
    insert(client, 7, " three")
    await expectConflict(client, "one two three")
  })

  it("is set beside input that is on its way", async () => {
    const client = await open()
    page.interfere = refuse
    insert(client, 3, " two")
    await client.drain().catch(() => {})
    page.interfere = workAgain
    await changeOutside("outside")
    await new Promise(resolve => setTimeout(resolve, 20))
    expect(client.text).toBe("one two")
    await expectConflict(client, "one two")
  })

  it("on disk beside unsaved edits is told when saving", async () => {
    const client = await open()
    insert(client, 3, " two")
    await client.drain()
    await changeOutside("outside")
    await expect(client.save()).rejects.toThrow()
    expect(await onDisk()).toBe("outside")
    expect(client.text).toBe("one two")
    await client.save(true)
    expect(await onDisk()).toBe("one two")
  })
})

/** A generator with a seed, so that a failure can be repeated. */
const randomFrom = (seed: number) => () => {
  seed = (seed * 16807) % 2147483647
  return seed / 2147483647
}

it("loses and doubles nothing, whatever happens to the messages", async () => {
  for (let seed = 1; seed <= 20; seed++) {
    const random = randomFrom(seed * 7919)
    await writeFile(path, "start")
    const client = await open()
    page.lateness = () => random() * 6
    const pause = () => new Promise(resolve => setTimeout(resolve, random() * 4))
    page.interfere = async (channel, _args, ask) => {
      const fate = random()
      if (!isEdit(channel) || fate < 0.4) return ask()
      await pause()
      if (fate < 0.6) throw new Error("Connection lost")
      const answer = await ask()
      await pause()
      if (fate < 0.8) throw new Error("Connection lost")
      return answer
    }
    for (let step = 0; step < 25; step++) {
      const from = Math.floor(random() * (client.text.length + 1))
      const to = Math.min(client.text.length, from + Math.floor(random() * 3))
      const text = random() < 0.8 ? `${step},` : ""
      if (random() < 0.9) client.editChanges([[{from, to, insert: text}]])
      else client.edit(client.text.slice(0, from) + text + client.text.slice(to))
      if (random() < 0.4) await pause()
      if (random() < 0.3) await client.drain().catch(() => {})
      if (random() < 0.1) await client.save().catch(() => {})
    }
    page.interfere = workAgain
    page.lateness = () => 0
    const {text} = client
    // The last request of the bad times may still fail.
    await client.save().catch(() => client.save())
    expect(client.text, `seed ${seed}`).toBe(text)
    expect(await onDisk(), `seed ${seed}`).toBe(text)
    await documentsApi.release(client.state.documentId)
    client.dispose()
  }
})
