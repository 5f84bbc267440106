/*
 * Drives path comparison, the reference cache, following and link marking against a fake editor
 * whose files are a plain object. A test edits that object first and then announces the change,
 * since cached text stays in use until a change concerns it. Results arrive over several promise
 * turns, so the tests poll with `eventually` or let a timer turn pass before they count reads,
 * questions or drawings.
 */
import {expect, it} from "vitest"
import {eventually} from "../../testing/eventually"
import type {EditorContext} from "../context"
import type {Reference, ReferenceChange, ReferenceFile, ReferenceOptions} from "../options"
import {ReferenceCache, referenceCache} from "./cache"
import {followReferences} from "./follow"
import {linkStatusAttributes} from "./link-statuses"
import {normalizeReferencePath} from "./paths"

// Without a root, a surplus ".." is kept; after "/" it is dropped. In the third row "X" is popped,
// "#k" cut off, "%20" decoded and the drive path lowercased. A lone "%" stays as it is.
it.each([
  ["a/../../b", "../b"],
  ["/a/../../b", "/b"],
  ["C:/X/../Y%20Z#k", "c:/y z"],
  ["\\\\host\\share\\a", "//host/share/a"],
  ["100%", "100%"],
])("compares %s as %s", (path, normalized) => expect(normalizeReferencePath(path)).toBe(normalized))

/** An editor whose notes lie in "/notes", with files that tests change. */
function openNotes(files: Record<string, string>) {
  let tell = (_change: ReferenceChange) => {}
  const reads: string[] = []
  const referenceOptions: ReferenceOptions = {
    onReferenceChange(listener) {
      tell = listener
      return () => {}
    },
    // Files are looked up at call time, so deleting a key makes its target unresolved. The href
    // keeps the fragment: "a.md#Part" gives "/notes/a.md#Part".
    onResolveReferenceTarget: async ({target}) => {
      const [name = ""] = target.split("#")
      return name in files ? {status: "resolved", href: `/notes/${target}`} : {status: "unresolved"}
    },
    async onReadReference(href, signal) {
      const name = href.split("#")[0]!.replace("/notes/", "")
      // Recorded before the first await, so a read that is aborted later still counts.
      reads.push(name)
      await Promise.resolve()
      signal.throwIfAborted()
      return {title: name, kind: "markdown", href, content: files[name]} satisfies ReferenceFile
    },
  }
  const view = {dom: {closest: () => null}}
  const editor = {documentId: "1", referenceOptions, view, preferences: {}} as unknown as EditorContext
  const cache = new ReferenceCache(editor)
  referenceOptions.onReferenceChange!(change => cache.change(change))
  const load = (target: string, signal = new AbortController().signal) =>
    cache.load({target, syntax: "wiki"}, signal)
  return {files, reads, editor, cache, load, tell: (change: ReferenceChange) => tell(change)}
}

it("reads a file once for all who ask, until it changes", async () => {
  const {load, reads, files, tell} = openNotes({"a.md": "one"})
  const both = await Promise.all([load("a.md"), load("a.md#Part")])
  expect(both.map(file => [file?.content, file?.href])).toEqual([
    ["one", "/notes/a.md"],
    ["one", "/notes/a.md#Part"],
  ])
  await load("a.md")
  expect(reads).toEqual(["a.md"])
  files["a.md"] = "two"
  // Another file's change leaves the cached "one" in use, although the object already holds "two".
  tell({paths: ["/notes/b.md"]})
  expect((await load("a.md"))?.content).toBe("one")
  tell({paths: ["/notes/a.md"]})
  expect((await load("a.md"))?.content).toBe("two")
  expect(await load("none.md")).toBeUndefined()
})

it("cancels a read only when nobody waits for it any more", async () => {
  const {load} = openNotes({"a.md": "one"})
  const [first, second] = [new AbortController(), new AbortController()]
  const reads = [load("a.md", first.signal), load("a.md", second.signal)]
  first.abort()
  await expect(reads[0]).rejects.toThrow("aborted")
  expect((await reads[1])?.content).toBe("one")
})

it("keeps nothing that changed while it was read, and no more than a few files", async () => {
  const names = Array.from({length: 13}, (_, index) => `${index}.md`)
  const {load, reads, tell} = openNotes(Object.fromEntries(names.map(name => [name, name])))
  const read = load("0.md")
  // Resolving comes before reading, so this waits until the read has begun; the change must arrive
  // in the middle of it.
  while (!reads.length) await Promise.resolve()
  tell({paths: ["/notes/0.md"]})
  expect((await read)?.content).toBe("0.md")
  for (const name of names) await load(name)
  await load("1.md")
  // One read was overtaken by the change and not kept, so the loop had to read again. Loading
  // thirteen files then pushes out "0.md", while "1.md" is still held.
  expect(reads.filter(name => name === "0.md")).toHaveLength(2)
  await load("0.md")
  expect(reads.filter(name => name === "0.md")).toHaveLength(3)
  expect(reads.filter(name => name === "1.md")).toHaveLength(1)
})

it("shows anew what other files make up only when one of them reads otherwise", async () => {
  const {editor, files, reads} = openNotes({"a.md": "one"})
  const cache = referenceCache(editor)
  const reference: Reference = {target: "a.md", syntax: "wiki"}
  const shown: (string | undefined)[] = []
  const stop = followReferences(editor, async load => {
    shown.push((await load(reference))?.content)
  })
  await eventually(() => expect(shown).toEqual(["one"]))
  cache.change({paths: ["/notes/a.md"]})
  // The second read shows that the file was compared; its text is the same, so `shown` gets no new
  // entry.
  await eventually(() => expect(reads).toHaveLength(2))
  files["a.md"] = "two"
  cache.change({paths: ["/notes/a.md"]})
  await eventually(() => expect(shown).toEqual(["one", "two"]))
  delete files["a.md"]
  cache.change({paths: ["/notes/a.md"], structureChanged: true})
  await eventually(() => expect(shown).toEqual(["one", "two", undefined]))
  files["a.md"] = "back"
  // The last load found no file, so no href can match the path; `structureChanged` is what
  // triggers the new check.
  cache.change({paths: ["/notes/a.md"], structureChanged: true})
  await eventually(() => expect(shown.at(-1)).toBe("back"))
  stop()
  cache.change({})
  await Promise.resolve()
  expect(shown).toHaveLength(4)
})

it("marks any number of links in one go, and asks for each once until its file changes", async () => {
  const {editor} = openNotes({"1.md": "one"})
  // More links than are remembered once they no longer show; each drawing asks for all of them
  // again, so none is forgotten.
  const links = Array.from({length: 3000}, (_, index): Reference => ({target: `${index}.md`, syntax: "wiki"}))
  const asked: string[] = []
  const resolve = editor.referenceOptions.onResolveReferenceTarget!
  editor.referenceOptions.onResolveReferenceTarget = (reference, signal) => {
    asked.push(reference.target)
    return resolve(reference, signal)
  }
  let drawings = 0
  let shown: (string | undefined)[] = []
  const draw = () => {
    drawings++
    shown = links.map(link => linkStatusAttributes(editor, link)["data-reference-status"])
  }
  Object.assign(editor.view, {dispatch: draw})
  draw()
  await eventually(() => expect(new Set(shown)).toEqual(new Set(["unresolved", "resolved"])))
  await new Promise(resolve => setTimeout(resolve))
  // The first drawing finds no statuses, and the second comes once all answers are in.
  expect([drawings, asked.length]).toEqual([2, links.length])
  asked.length = 0
  referenceCache(editor).change({paths: ["/notes/a.md", "/notes/1.md"]})
  await new Promise(resolve => setTimeout(resolve))
  // Unresolved links have no href to match, so without `structureChanged` they aren't asked for
  // again.
  expect(asked).toEqual(["1.md"])
})

it("names a link's file in readable letters, and its fault in the reader's language", async () => {
  const {editor} = openNotes({})
  Object.assign(editor, {preferences: {locale: "zh-CN"}})
  // A first answer leads to a drawing, which dispatches to the view.
  Object.assign(editor.view, {dispatch() {}})
  const title = () => linkStatusAttributes(editor, {target: "%E4%B9%A6.md#a", syntax: "markdown"}).title
  // The first call has no title yet, only starting the question.
  await eventually(() => expect(title()).toBe("书.md#a · 找不到"))
})
