/*
 * Tests the workspace API together with the real searchWorkspaceText, over sources that live in
 * memory. The sources read module variables at each call, so a test changes the window by
 * assigning root, active, links or found. Before each test those for the window and its files are
 * reset and a new API is made, which also gives new ids; found and searched are used by the search
 * test alone.
 */
import {beforeEach, expect, it, vi} from "vitest"
import type {SearchEvent, SearchRequest, TextMatch} from "../../../packages/core/channels/search"
import {searchWorkspaceText} from "./search-text"
import {createWorkspaceAgentAPI, type WorkspaceSources} from "./workspace-agent-api"

/**
 * There is no newline at the end, so the count equals the totalLines that readDocument reports.
 */
const lines = (count: number) => Array.from({length: count}, (_, index) => `line ${index + 1}`).join("\n")

let root: string
let texts: Record<string, string>
let active: string
let found: Partial<TextMatch>[]
let searched: SearchRequest | undefined
let links: Record<string, string>

/**
 * files() leaves out what lies in ".hidden", while readText still knows it. That makes d.md a file
 * that only a search can bring to light.
 */
const sources: WorkspaceSources = {
  root: () => root,
  files: () =>
    Object.keys(texts)
      .filter(path => !path.includes("/.hidden/"))
      .map(path => ({path, name: path.slice(path.lastIndexOf("/") + 1)})),
  active: () => active,
  selected: () => `${root}/b.TXT`,
  opened: () => [active],
  readText: async path => texts[path]!,
  // Only the active file has live text; null sends readDocument on to readText.
  readActive: path => (path === active ? "unsaved" : null),
  realPath: async path => links[path] ?? path,
  stat: async path => ({size: texts[path]!.length}),
  search: (folder, query, signal) =>
    searchWorkspaceText(
      {
        // Sends its events before it returns and reports limitHit as false, so a truncated result
        // can only come from the counting in searchWorkspaceText.
        searchText(request, onEvent) {
          searched = request
          const matches = found.map(match => ({kind: "text", ...match}) as TextMatch)
          const summary = {status: "completed" as const, resultCount: 1, limitHit: false, elapsedMs: 1}
          const events: SearchEvent[] = [
            {type: "warning", message: "x".repeat(600)},
            {type: "results", matches},
          ]
          for (const event of events) onEvent(event)
          return {id: "", completion: Promise.resolve(summary), cancel: vi.fn(), dispose: vi.fn()}
        },
      },
      folder,
      query,
      signal,
    ),
}
let api = createWorkspaceAgentAPI(sources)

// Five of the seven files get listed: ".hidden" is left out by the sources, and "Notes2" merely
// begins like the root. big.md is one character over the limit of 2,097,152.
beforeEach(() => {
  root = "/home/me/Notes"
  active = "/home/me/Notes/a.md"
  texts = {
    "/home/me/Notes/a.md": "saved",
    "/home/me/Notes/b.TXT": lines(350),
    "/home/me/Notes/sub/c.mkd": "",
    "/home/me/Notes/photo.png": "?",
    "/home/me/Notes/big.md": "x".repeat(2_097_153),
    "/home/me/Notes/.hidden/d.md": "found",
    "/home/me/Notes2/other.md": "no",
  }
  links = {}
  api = createWorkspaceAgentAPI(sources)
})

const idOf = (name: string) => api.listFiles().files.find(file => file.name === name)!.id

it("tells what the window shows, and pages through its files", () => {
  expect(api.getContext()).toMatchObject({
    rootPath: root,
    workspaceName: "Notes",
    activeFile: {name: "a.md", extension: "md", isText: true, opened: true},
    selectedFile: {name: "b.TXT", relativePath: "b.TXT"},
  })
  // Offset 3 skips a.md, b.TXT and c.mkd, which leaves photo.png and big.md; total still counts
  // all five.
  expect(api.listFiles({limit: 2, offset: 3})).toMatchObject({total: 5, files: [{name: "photo.png"}, {}]})
  expect(api.listDocuments({query: "C."})).toMatchObject({total: 1, documents: [{relativePath: "sub/c.mkd"}]})
  expect(() => api.listFiles({limit: 0})).toThrow("Invalid file pagination")

  const id = idOf("a.md")
  expect(idOf("a.md")).toBe(id)
  root = "/home/me/Notes2"
  // This listing is also what makes the API notice the other folder and forget its ids. Without a
  // call in between, the id of a.md would stay the same below.
  expect(api.listFiles().files.map(({name}) => name)).toEqual(["other.md"])
  root = "/home/me/Notes"
  expect(idOf("a.md")).not.toBe(id)
})

it("reads a few lines, with what isn't saved", async () => {
  expect(await api.readDocument(idOf("a.md"))).toMatchObject({source: "active-editor", text: "unsaved"})
  // With no lines named, the end is the smaller of 350 and 1 + 99.
  expect(await api.readDocument(idOf("b.TXT"))).toMatchObject({startLine: 1, endLine: 100, totalLines: 350})
  expect((await api.readDocument(idOf("b.TXT"), {startLine: 300, endLine: 350})).text).toMatch(/^line 300\n/)
  expect(await api.readDocument(idOf("c.mkd"))).toMatchObject({source: "disk", endLine: 1, text: ""})
  await expect(api.readDocument(idOf("b.TXT"), {startLine: 100, endLine: 300})).rejects.toThrow("1-200")
  await expect(api.readDocument(idOf("big.md"))).rejects.toThrow("too large")
  await expect(api.readDocument(idOf("photo.png"))).rejects.toThrow("Use a document ID")
})

it("reads nothing that a link leads to outside of the workspace", async () => {
  // The root is itself a link here, so a file counts as inside when its real path lies in
  // "/data/Notes". b.TXT does, a.md doesn't.
  links = {"/home/me/Notes/a.md": "/home/me/.ssh/id_ed25519", [root]: "/data/Notes"}
  links["/home/me/Notes/b.TXT"] = "/data/Notes/sub/b.TXT"
  for (const read of [
    api.readDocument(idOf("a.md")),
    api.findDocument(idOf("a.md")),
    api.assertActiveInside(),
  ])
    await expect(read).rejects.toThrow("Document is outside the workspace")
  expect(await api.readDocument(idOf("b.TXT"))).toMatchObject({totalLines: 350})
})

it("finds texts, and makes what it finds readable", async () => {
  const range = {start: {line: 0, character: 2}, end: {line: 0, character: 4}}
  const match = {range, preview: "hit", previewStart: 0, source: "disk" as const}
  // With a limit of 2, ".hidden/d.md" and "a.md" fill the result, ".git" and ".." are dropped, and
  // "b.TXT" only sets truncated.
  found = [
    {...match, relativePath: ".hidden/d.md"},
    {...match, relativePath: ".git/config"},
    {...match, relativePath: "../out.md"},
    {...match, relativePath: "a.md", preview: "x".repeat(2000), previewStart: 1000},
    {...match, relativePath: "b.TXT"},
  ]
  const result = await api.searchWorkspace!({query: "a+", limit: 2, excludes: ["x/**"]})
  expect(searched).toMatchObject({
    pattern: "a+",
    regex: false,
    excludes: ["x/**", "**/.git/**", "**/.folivant/**", "**/node_modules/**"],
  })
  expect(result).toMatchObject({status: "completed", truncated: true, warnings: ["x".repeat(500)]})
  expect(result.matches).toMatchObject([
    {relativePath: ".hidden/d.md", start: {line: 1, column: 3}},
    {relativePath: "a.md", preview: "x".repeat(500), fileId: idOf("a.md")},
  ])
  // The id from the search is enough to read a file that listFiles hadn't known.
  expect((await api.readDocument(result.matches[0]!.fileId)).text).toBe("found")
  await expect(api.searchWorkspace!({query: ""})).rejects.toThrow("Invalid workspace search")
})
