/*
 * Runs WorkspaceLinks against real files in a temporary folder that is made anew for each test. A
 * test writes files, asks for links or suggestions, changes the disk and names the changed paths
 * to look, since nothing here watches the folder. The helpers turn answers into short text
 * relative to the root, and the change notices gather in a shared array. The last test compares an
 * instance that went through many changes with a fresh one.
 */
import {mkdir, mkdtemp, rename, rm, symlink, utimes, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {dirname, join} from "node:path"
import {afterEach, beforeEach, describe, expect, it} from "vitest"
import {type FilePath, toFilePath} from "../../packages/core"
import type {LinkChange} from "../../packages/core/channels/links"
import {WorkspaceLinks} from "./reader/workspace-links"

let root: FilePath
let changes: LinkChange[]
let links: WorkspaceLinks

async function write(files: Record<string, string>) {
  for (const [name, text] of Object.entries(files)) {
    await mkdir(dirname(join(root, name)), {recursive: true})
    await writeFile(join(root, name), text)
  }
}

beforeEach(async () => {
  root = toFilePath(await mkdtemp(join(tmpdir(), "folivant-links-")))
  changes = []
})
afterEach(() => rm(root, {recursive: true}))

/**
 * The files are written before the instance is made. The helpers below ask this shared instance,
 * so a test must set it first.
 */
async function open(files: Record<string, string>) {
  await write(files)
  links = new WorkspaceLinks(root, change => changes.push(change))
}

/**
 * Gives the path found, or the status where there is none, followed by the state of the anchor or
 * the candidates: "b/Other.md resolved" or "ambiguous a/Note.md,b/Note.md". Parts that are missing
 * leave no space behind.
 */
const lead = async (source: string, target: string, priorities: string[] = []) => {
  const {status, path, anchorStatus, candidates} = await links.resolve(source, target, priorities)
  return [path?.slice(root.length + 1) ?? status, anchorStatus ?? candidates?.join()]
    .filter(Boolean)
    .join(" ")
}

/** The other ends of a file's links. */
async function linked(path: string) {
  // Incoming files stand before the ">", outgoing ones after it, so "a.md > " means that a.md
  // links here and nothing is linked from here.
  const {incoming, outgoing} = await links.linksOf(path, [])
  const names = (found: typeof incoming) => found.map(link => link.path.slice(root.length + 1)).join()
  return `${names(incoming)} > ${names(outgoing)}`
}

describe("a wiki link", () => {
  // A bare name prefers the source's own folder: Note is a/Note.md from a/x.md, but ambiguous from
  // x.md. A path such as c/Note is found from the root, while ./c/Note counts from the source's
  // folder, where a/c/Note.md doesn't exist.
  it.each([
    ["a/x.md", "Note", "a/Note.md"],
    ["x.md", "Note", "ambiguous a/Note.md,b/Note.md,c/Note.md"],
    ["x.md", "Other", "b/Other.md"],
    ["x.md", "Other#Part", "b/Other.md resolved"],
    ["x.md", "Other#Nowhere", "b/Other.md unresolved"],
    ["a/x.md", "c/Note", "c/Note.md"],
    ["a/x.md", "./c/Note", "unresolved"],
    ["x.md", "../Note", "unresolved"],
    ["x.md", "image.png", "C# pictures/image.png"],
    ["x.md", "/b/Other", "b/Other.md"],
    ["x.md", "//host/Note", "unresolved"],
    ["a/x.md", "#Top", "a/x.md resolved"],
  ])("in %s leads %s to %s", async (source, target, found) => {
    await open({
      "x.md": "",
      "a/x.md": "# Top",
      "a/Note.md": "",
      "b/Note.md": "",
      "c/Note.md": "",
      "b/Other.md": "# Part",
      "C# pictures/image.png": "",
    })
    expect(await lead(source, target)).toBe(found)
  })

  it("prefers the folders that the user puts first", async () => {
    await open({"x.md": "", "b/Note.md": "", "c/Note.md": ""})
    // A folder that doesn't exist is passed over, and the next in the list decides between two
    // notes that are otherwise equal.
    expect(await lead("x.md", "Note", ["none", "c"])).toBe("c/Note.md")
  })
})

describe("the links of a file", () => {
  it("are those of both kinds, with their places as editors count them", async () => {
    // The byte order mark and the carriage returns don't count in positions: "one", "two" and
    // their line ends make 8 characters, so the first link reaches from 8 to 18. The expectation
    // strips them from the text before it slices.
    const text = "\uFEFFone\r\ntwo\r\n[[b#Part]] ![](p.png) [b](b.md)"
    await open({"a.md": text, "b.md": "x\r\n# Part\r\nend [[b]]", "p.png": ""})
    const {incoming, outgoing} = await links.linksOf("b.md", [])
    expect(
      incoming.map(({from, to, context}) => [text.replaceAll(/[\r\uFEFF]/g, "").slice(from, to), context]),
    ).toEqual([
      ["[[b#Part]]", "[[b#Part]] ![](p.png) [b](b.md)"],
      ["[b](b.md)", "[[b#Part]] ![](p.png) [b](b.md)"],
    ])
    // The link in b.md leads to b.md itself and appears in neither list.
    expect(outgoing).toEqual([])
    // The range of an outgoing link lies in the target: without carriage returns, the heading Part
    // begins at 2 in b.md, and its section ends with the text at 18.
    const [first] = (await links.linksOf("a.md", [])).outgoing
    expect(first).toMatchObject({path: `${root}/b.md`, from: 2, to: 18})
  })

  it("follow what other programs do to the folder", async () => {
    await open({"a.md": "[[b]]", "b.md": "", "sub/c.md": "[[b]]"})
    // Asking first makes the instance read the folder, so that what follows is a change to
    // something known.
    expect(await linked("b.md")).toBe("a.md,sub/c.md > ")
    await rename(join(root, "a.md"), join(root, "a2.md"))
    await rm(join(root, "sub"), {recursive: true})
    // Both names of the renamed file are given. For the removed folder its own name is enough: the
    // change below lists sub/c.md.
    links.look(["a.md", "a2.md", "sub"])
    expect(await linked("b.md")).toBe("a2.md > ")
    expect(changes).toHaveLength(1)
    expect(changes[0]!.structureChanged).toBe(true)
    expect(changes[0]!.paths.map(path => path.slice(root.length + 1)).sort()).toEqual([
      "a.md",
      "a2.md",
      "sub/c.md",
    ])

    await write({"a2.md": "no link"})
    links.look(["a2.md"])
    expect(await linked("b.md")).toBe(" > ")
    // Another text in an existing file leaves the structure as it was, unlike files that come or
    // go.
    expect(changes[1]).toEqual({paths: [`${root}/a2.md`], structureChanged: false})

    await write({"deep/er/d.md": "[[b]]"})
    // Without paths the whole folder is looked through, which finds the new file in its new
    // folders.
    links.look()
    expect(await linked("b.md")).toBe("deep/er/d.md > ")
  })

  it("are those of the unsaved text while there is one", async () => {
    await open({"a.md": "[[b]]", "b.md": ""})
    links.setDraft("a.md", "nothing")
    expect(await linked("b.md")).toBe(" > ")
    // Another program's change waits behind it.
    await write({"a.md": "[[b]] again"})
    links.look(["a.md"])
    expect(await linked("b.md")).toBe(" > ")
    // Leaving out the text ends the draft, and the file counts again as it now is on disk.
    links.setDraft("a.md")
    expect(await linked("b.md")).toBe("a.md > ")
  })
})

it("reads a folder in which some things can't be read", async () => {
  // The note in .folivant links to b.md too, yet isn't expected among the results.
  await write({"a.md": "[[b]]", "b.md": "", ".folivant/x.md": "[[b]]"})
  await symlink(join(root, "nowhere"), join(root, "dangling.md"))
  // This link leads back to the folder that holds it, so following it would never end.
  await symlink(root, join(root, "loop"))
  links = new WorkspaceLinks(root, () => {})
  expect(await linked("b.md")).toBe("a.md > ")
  // Unreadable entries are tolerated, but a missing root rejects the question.
  await expect(new WorkspaceLinks(join(root, "none"), () => {}).linksOf("a.md", [])).rejects.toThrow("ENOENT")
})

it("keeps a file that was only touched", async () => {
  await open({"a.md": "[[b]]", "b.md": ""})
  await linked("b.md")
  // The file gets another modification time but keeps its text, so its links must survive the
  // look.
  await utimes(join(root, "a.md"), 1, 1)
  links.look(["a.md"])
  expect(await linked("b.md")).toBe("a.md > ")
})

// Letters need only occur in order, whatever their case: "nt" finds Note. The composed é finds the
// name written with a separate accent, which comes back as it is on disk.
it.each([
  ["x.md", "nt", "Note.md,sub/Note.md"],
  ["x.md", "sub/n", "sub/Note.md"],
  ["sub/x.md", "n", "Note.md,sub/Note.md"],
  ["sub/x.md", "/sub/", "sub/Note.md,sub/x.md"],
  ["x.md", "p.p", "p.png"],
  ["x.md", "📌", "📌.md"],
  ["x.md", "Caf\u00e9", "Cafe\u0301.md"],
  ["x.md", "../n", ""],
  ["x.md", "n".repeat(201), ""],
])("suggests in %s for %s", async (source, typed, found) => {
  await open({
    "Note.md": "",
    "p.png": "",
    "sub/Note.md": "",
    "sub/x.md": "",
    "📌.md": "",
    "Cafe\u0301.md": "",
  })
  expect((await links.suggest(source, typed)).sort().join()).toBe(found)
})

it("suggests the names that begin with what is typed first, and none that a wiki link can't hold", async () => {
  // The letters n and o stand apart in "in order", so these sixty names match weakly, although
  // their folder comes first in the alphabet.
  const others = Object.fromEntries(Array.from({length: 60}, (_, index) => [`a/in order ${index}.md`, ""]))
  await open({...others, "b/my notes.md": "", "c/no.md": "", "c# no.md": ""})
  expect((await links.suggest("x.md", "no")).slice(0, 3)).toEqual([
    "c/no.md",
    "b/my notes.md",
    "a/in order 0.md",
  ])
})

it("suggests a name that is typed whole before the longer ones", async () => {
  // These are Day 10 to Day 159, which all begin with the "day 1" that is typed.
  const longer = Array.from({length: 60}, (_, index) => [`a/Day 1${index}.md`, ""])
  await open({...Object.fromEntries(longer), "b/My day 1.md": "", "c/Day 1.md": ""})
  expect((await links.suggest("x.md", "day 1"))[0]).toBe("c/Day 1.md")
  expect((await links.suggest("x.md", "y day 1"))[0]).toBe("b/My day 1.md")
})

it("suggests files of any kind and name for a Markdown link", async () => {
  await open({"Note.md": "", "notes.png": "", "C# notes/x.md": ""})
  expect(await links.suggest("x.md", "note", false)).toEqual(["Note.md", "notes.png", "C# notes/x.md"])
})

it("knows the same after many changes as when it looks for the first time", async () => {
  let seed = 40
  // A fixed seed gives the same steps in each run, so a failure can be repeated. The products stay
  // below 2^53 and are therefore exact. The first value is 1930840, which makes random(12) give 4.
  const random = (below: number) => (seed = (seed * 48271) % 2147483647) % below
  // Twelve different paths share five base names, such as 0.md, a/0.md and a/b/0.md, so a wiki
  // link by name often has several candidates that come and go.
  const names = Array.from(
    {length: 12},
    (_, index) => `${["", "a/", "a/b/", "c/"][index % 4]}${index % 5}.md`,
  )
  const text = () =>
    Array.from({length: 4}, () => {
      const target = names[random(names.length)]!
      return random(2) ? `[[${target.slice(0, -3).replace(/^.*\//, "")}]]` : `[x](${target})`
    }).join(" ")
  await open(Object.fromEntries(names.map(name => [name, text()])))
  for (let step = 0; step < 60; step++) {
    const [name, other] = [names[random(names.length)]!, names[random(names.length)]!]
    // Two steps in three write, and the rest delete or rename. The step number makes each text
    // written here a new one. Deleting or renaming a file that is already gone is ignored.
    if (random(3)) await write({[name]: `${text()} ${step}`})
    else if (random(2)) await rm(join(root, name), {force: true})
    else await rename(join(root, name), join(root, other)).catch(() => {})
    links.look([name, other])
    // Asking after about one step in four lets several changes pile up before they are read.
    if (random(4) === 0) await linked(name)
  }
  const fresh = new WorkspaceLinks(root, () => {})
  // Incoming links may come in another order after many changes, so they are sorted; outgoing ones
  // must match in order too.
  const sorted = async (of: WorkspaceLinks, name: string) => {
    const {incoming, outgoing} = await of.linksOf(name, [])
    return {incoming: incoming.map(link => JSON.stringify(link)).sort(), outgoing}
  }
  for (const name of names) expect(await sorted(links, name)).toEqual(await sorted(fresh, name))
})
