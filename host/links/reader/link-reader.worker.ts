/*
 * Answers questions about links on a thread of its own, from what it holds in memory: the links of
 * each workspace and the unsaved texts. A message with an id is a question and gets a reply with
 * that id, an answer or an error; the others bring drafts, changed paths or the end of a workspace
 * and get no reply. A workspace is set up by the first question that names its folder, so changed
 * paths for a folder nobody asked about are dropped, while drafts are kept and handed over later.
 * Sending a message also restarts the wait before memory is given back.
 */
import {parentPort} from "node:worker_threads"
import {resolveWikiAnchor} from "../../../editor/markdown/wiki/anchors"
import {parseWikiDocument} from "../../../editor/markdown/wiki/document"
import {
  errorMessage,
  isMarkdownFile,
  isOnForeignMachine,
  resolveFileReference,
  splitAddress,
} from "../../../packages/core"
import type {LinkScope, LinkTarget, WrittenLink} from "../../../packages/core/channels/links"
import {linkTarget} from "../../fs/link-target"
import type {LinkQuestions, MessageFromWorker, MessageToWorker} from "../messages"
import {giveMemoryBackLater} from "./idle-memory"
import {normalizeNote, readNote} from "./read-note"
import {WorkspaceLinks} from "./workspace-links"

const port = parentPort!
function tell(message: MessageFromWorker) {
  port.postMessage(message)
  giveMemoryBackLater()
}

/** By their folders. Each is read when the first question about it comes. */
const workspaces = new Map<string, WorkspaceLinks>()
/** Unsaved texts by their full paths. */
const drafts = new Map<string, string>()

function linksIn(root: string): WorkspaceLinks {
  const known = workspaces.get(root)
  if (known) return known
  const links = new WorkspaceLinks(root, change => tell({change}))
  workspaces.set(root, links)
  // This runs in the same turn as the constructor, before the folder is listed, so the first
  // reading already finds the unsaved texts instead of the files.
  for (const [path, text] of drafts) {
    const relative = links.relative(path)
    if (relative !== undefined) links.setDraft(relative, text)
  }
  return links
}

/** The workspaces that hold a path, with its place in them. */
const placesOf = (path: string) =>
  [...workspaces.values()].flatMap(links => {
    // One workspace may lie within another: with "/a" and "/a/b" open, "/a/b/c.md" has two places,
    // "b/c.md" and "c.md", and both have to hear of a change.
    const relative = links.relative(path)
    return relative === undefined ? [] : [{links, relative}]
  })

async function documentAt(path: string) {
  const [place] = placesOf(path)
  if (place) return place.links.document(place.relative)
  const text = await readNote(path)
  return text === undefined ? undefined : parseWikiDocument(text)
}

/** "a.png?raw=true", as pages on the web write it, means "a.png" where no file has the whole name. */
const withoutQuery = (address: string) => address.replace(/\?[^#]*/, "")

/** The target of a Markdown link is an address: it names one file, in the workspace or elsewhere. */
async function resolveAddress({root}: LinkScope, {source, target}: WrittenLink): Promise<LinkTarget> {
  // The address as written goes first, so a file really named "a.png?raw=true" wins. Without a
  // query both are the same and the set leaves one round.
  for (const address of new Set([target, withoutQuery(target)])) {
    const path = resolveFileReference(source, address)
    // The order matters: a path on a foreign machine is turned down before the disk is asked for
    // it.
    const isThere = !isOnForeignMachine(path, [source, root]) && (await linkTarget(path))
    if (!isThere) continue
    const {fragment} = splitAddress(target)
    const isNote = isThere.isFile() && isMarkdownFile(path)
    const document = fragment && isNote ? await documentAt(path) : undefined
    return {
      status: "resolved",
      path,
      fragment,
      anchorStatus: document && resolveWikiAnchor(document, fragment!, true).status,
    }
  }
  return {status: "unresolved"}
}

const answers: LinkQuestions = {
  async resolve(scope, link) {
    if (link.syntax === "markdown") return resolveAddress(scope, link)
    const links = scope.root ? linksIn(scope.root) : undefined
    // From outside of the workspace, only the way that begins at its root leads in.
    const source = links?.relative(link.source) ?? (link.target.startsWith("/") ? "" : undefined)
    // An empty source is valid here, it stands for the root, so only undefined may count as
    // outside.
    return links && source !== undefined
      ? links.resolve(source, link.target, scope.pathPriorities)
      : {status: "unresolved"}
  },
  async linksOf({root, pathPriorities}, path) {
    const links = linksIn(root)
    const relative = links.relative(path)
    return relative === undefined ? {incoming: [], outgoing: []} : links.linksOf(relative, pathPriorities)
  },
  async graph({root, pathPriorities}, countsWikiLinks) {
    return linksIn(root).graph(pathPriorities, countsWikiLinks)
  },
  async suggest({root}, source, query, isWiki) {
    const links = linksIn(root)
    return links.suggest(links.relative(source) ?? "", query, isWiki)
  },
}

async function answer(id: number, question: keyof LinkQuestions, args: unknown[]) {
  try {
    const ask = answers[question] as (...args: unknown[]) => Promise<unknown>
    // Sending is part of the attempt: an answer that can't be cloned for the other thread throws
    // here and is reported as an error.
    tell({id, answer: await ask(...args)})
  } catch (error) {
    tell({id, error: errorMessage(error)})
  }
}

port.on("message", (message: MessageToWorker) => {
  if ("id" in message) return void answer(message.id, message.question, message.args)
  if ("drafts" in message) {
    for (const [path, unsaved] of Object.entries(message.drafts)) {
      // An empty text is a draft like any other; only null ends one.
      const text = unsaved === null ? undefined : normalizeNote(unsaved)
      if (text === undefined) drafts.delete(path)
      else drafts.set(path, text)
      for (const {links, relative} of placesOf(path)) links.setDraft(relative, text)
    }
  } else if (message.changed) {
    // Paths are gathered first, so that a workspace looks once and reports one change for all of
    // them.
    const byWorkspace = new Map<WorkspaceLinks, string[]>()
    for (const path of message.changed)
      for (const {links, relative} of placesOf(path))
        byWorkspace.set(links, [...(byWorkspace.get(links) ?? []), relative])
    for (const [links, paths] of byWorkspace) links.look(paths)
  } else if (message.isOver) {
    workspaces.delete(message.root)
    // Nothing is sent in this case, so the wait has to be started here.
    giveMemoryBackLater()
  } else workspaces.get(message.root)?.look()
})
