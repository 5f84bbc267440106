/*
 * Keeps an index of the notes in a folder and answers from it where links lead, what links to a
 * file and which files may be meant. Two promises give the order: "listed" settles when the file
 * names are known, "queue" runs the first reading and then each change after the one before.
 * Questions about a single link or a name wait for the list only and read a missing note
 * themselves, while backlinks and the graph need all notes and wait for the queue. A change
 * updates signatures and index in its turn and is told through onChange last, when the index
 * already has it.
 */
import {setImmediate as nextTurn} from "node:timers/promises"
import {resolveWikiAnchor} from "../../../editor/markdown/wiki/anchors"
import type {WikiDocument} from "../../../editor/markdown/wiki/document"
import {type ResolvedLink, WikiWorkspaceIndex} from "../../../editor/markdown/wiki/workspace-index"
import {
  baseName,
  childPath,
  type FilePath,
  isAtOrBelow,
  isHiddenPath,
  isMarkdownFile,
  pathKey,
  splitAddress,
  toFilePath,
  withoutTrailingSeparators,
} from "../../../packages/core"
import type {GraphIndex} from "../../../packages/core/channels/graph"
import type {LinkChange, LinkedFiles, LinkOccurrence, LinkTarget} from "../../../packages/core/channels/links"
import {isCaseSensitive} from "./case-sensitivity"
import {linkGraph} from "./link-graph"
import {readNote} from "./read-note"
import {readTree, type Signature, signatureOf} from "./read-tree"
import {suggestFiles} from "./suggest"

/** Notes that are read side by side. */
const batchSize = 32
/** Longest time in milliseconds for which questions wait while notes are read. */
const turn = 10
/** With more changed paths than this it is quicker to look at the whole folder. */
const fewPaths = 50

/** The links of one workspace folder. Its paths are relative to the folder, with "/" separators. */
export class WorkspaceLinks {
  private readonly index = new WikiWorkspaceIndex()
  /**
   * Replaced as a whole and not edited in place, so an examination can compare the old map with
   * the new one.
   */
  private signatures = new Map<string, Signature>()
  /** Unsaved texts of open documents. */
  private readonly drafts = new Map<string, string>()
  /** What is to be looked at again; the empty path stands for everything. */
  private readonly reported = new Set<string>()
  private readonly root: FilePath
  private readonly listed: Promise<void>
  /** One change after the other. */
  private queue: Promise<void>

  constructor(
    root: string,
    private readonly onChange: (change: LinkChange) => void,
  ) {
    this.root = toFilePath(root)
    this.listed = this.list()
    // The first reading opens the queue, so changes that are reported meanwhile wait until it is
    // done.
    this.queue = this.listed.then(() => this.readNotes([...this.signatures.keys()]))
    // Whoever asks hears of it.
    this.queue.catch(() => {})
  }

  /**
   * A field with an arrow function, because it is handed to map without its object.
   */
  private full = (path: string) => childPath(this.root, path)

  /** The path of a file below the folder; nothing for others. */
  relative(path: string): string | undefined {
    const root = withoutTrailingSeparators(this.root)
    // The "/" after the root keeps "/notes-old/a.md" out of "/notes". With the root "/w", the path
    // "/w/a/b.md" is cut after three characters to "a/b.md"; the root itself gives nothing.
    return pathKey(path).startsWith(`${pathKey(root)}/`) ? path.slice(root.length + 1) : undefined
  }

  // ------------------------------------------------------------------------------ reading

  private async list() {
    this.signatures = await readTree(this.root)
    this.index.options.caseSensitive = await isCaseSensitive(this.root, this.signatures.keys())
    this.takeFiles()
  }

  private takeFiles() {
    // All files are handed over, not notes alone, since a link may lead to an image as well.
    this.index.setFiles([...this.signatures.keys()].map(path => ({path, name: baseName(path, "linux")})))
  }

  private async readNotes(paths: readonly string[]) {
    const notes = paths.filter(isMarkdownFile)
    // A draft that comes after its batch was begun isn't lost: setDraft has put its own work in
    // the queue behind this one. A failed read gives undefined, so a batch that is still waiting
    // can't reject unnoticed.
    const readBatch = (at: number) =>
      notes.slice(at, at + batchSize).map(path => this.drafts.get(path) ?? readNote(this.full(path)))
    let batch = readBatch(0)
    let start = performance.now()
    // With 70 notes this makes three rounds, at 0, 32 and 64; the batch begun in the last round is
    // empty.
    for (let at = 0; at < notes.length; at += batchSize) {
      const texts = await Promise.all(batch)
      // The disk works while these are taken apart.
      batch = readBatch(at + batchSize)
      for (const [number, text] of texts.entries()) {
        this.takeText(notes[at + number]!, text)
        // The clock is looked at between notes, and the pause lets waiting messages in before the
        // next one is taken apart.
        if (performance.now() - start < turn) continue
        await nextTurn()
        start = performance.now()
      }
    }
  }

  /** Answers whether the text is another one than before. */
  private takeText(path: string, text: string | undefined): boolean {
    // Three cases change nothing: a text that couldn't be read, which leaves the former document
    // in place, a file that isn't listed, and the same content again. An empty note that isn't
    // indexed yet does count as new.
    const isNew =
      text !== undefined && this.signatures.has(path) && this.index.documents.get(path)?.content !== text
    if (isNew) this.index.update(path, text)
    return isNew
  }

  /** Looks again at files and folders that are said to have changed; without any, at the whole folder. */
  look(paths: readonly string[] = [""]) {
    for (const path of paths) if (!isHiddenPath(path, "linux")) this.reported.add(path)
    // Several calls may come before the first examination starts. That one takes all reported
    // paths, and the later ones find none and return.
    this.enqueue(() => this.examine())
  }

  private enqueue(work: () => Promise<void>) {
    // The failure of earlier work is swallowed here, or nothing after it would run. Until other
    // work follows, a question that awaits the queue still gets the failure.
    this.queue = this.queue.catch(() => {}).then(work)
    this.queue.catch(error => console.error("Could not index wiki references", this.root, error))
  }

  private async examine() {
    if (!this.reported.size) return
    const paths = this.reported.has("") || this.reported.size > fewPaths ? [""] : [...this.reported]
    // Copied and cleared before the first await: what is reported from here on belongs to the next
    // examination.
    const reported = new Set(this.reported)
    this.reported.clear()
    const before = this.signatures
    const now = new Map(before)
    for (const path of paths) {
      // Everything known at or below the path is taken out, and what is still there is put back.
      // If "a" held x.md and y.md and y.md was deleted, only "a/x.md" returns.
      for (const known of before.keys()) if (!path || isAtOrBelow(known, path)) now.delete(known)
      // A folder and a missing file both have no signature. The tree below then gives the files of
      // the one and nothing for the other.
      const signature = path ? await signatureOf(this.full(path)) : undefined
      if (signature) now.set(path, signature)
      else for (const [found, state] of await readTree(this.root, path)) now.set(found, state)
    }
    // This has to come before the next steps: takeFiles lists these names, and takeText turns down
    // a note that isn't among them.
    this.signatures = now
    const gone = [...before.keys()].filter(path => !now.has(path))
    // A file reported by name counts as changed even with the same signature, as a write can leave
    // time and size as they were. Renaming a.md to b.md gives one path gone, one changed and a new
    // structure; an edit gives one changed path only.
    const changed = [...now.keys()].filter(path => now.get(path) !== before.get(path) || reported.has(path))
    const structureChanged = gone.length > 0 || changed.some(path => !before.has(path))
    for (const path of gone) this.drafts.delete(path)
    if (structureChanged) this.takeFiles()
    await this.readNotes(changed)
    if (gone.length || changed.length)
      this.onChange({paths: [...gone, ...changed].map(this.full), structureChanged})
  }

  /** Takes the unsaved text of a note, or nothing when the file's own counts again. */
  setDraft(path: string, text?: string) {
    if (text === undefined) this.drafts.delete(path)
    else this.drafts.set(path, text)
    this.enqueue(async () => {
      // The text is fetched when the turn comes, not when the call was made. After several quick
      // edits the first turn takes the latest text, and the others find nothing new and stay
      // silent.
      const current = this.drafts.get(path) ?? (await readNote(this.full(path)))
      if (this.takeText(path, current)) this.onChange({paths: [this.full(path)], structureChanged: false})
    })
  }

  // ------------------------------------------------------------------------------ answering

  /** A note of the folder, which may not have had its turn yet. */
  async document(path: string): Promise<WikiDocument | undefined> {
    await this.listed
    // The note is read out of turn, so one question needn't wait for all the others. When the
    // queue reaches it later, the same content is skipped.
    if (!this.index.documents.has(path))
      this.takeText(path, this.drafts.get(path) ?? (await readNote(this.full(path))))
    return this.index.documents.get(path)
  }

  async resolve(source: string, target: string, pathPriorities: readonly string[]): Promise<LinkTarget> {
    await this.listed
    // The index is shared by questions with different priorities. They are set after the last
    // await before the lookup, so no other question can change them in between.
    this.index.options.pathPriorities = pathPriorities
    const {status, resolvedPath, candidates} = this.index.resolve(source, target)
    const {fragment} = splitAddress(target)
    if (resolvedPath === undefined) return {status, candidates}
    const document =
      fragment !== undefined && isMarkdownFile(resolvedPath) ? await this.document(resolvedPath) : undefined
    const anchorStatus = document && resolveWikiAnchor(document, fragment!).status
    return {status, path: this.full(resolvedPath), fragment, anchorStatus}
  }

  async linksOf(path: string, pathPriorities: readonly string[]): Promise<LinkedFiles> {
    // Any note may hold a link to this one, so all must be read. Work that is queued after this
    // point isn't waited for.
    await this.queue
    this.index.options.pathPriorities = pathPriorities
    const incoming = this.index.backlinks(path).map(({kind, sourceFile, from, to, context}) => ({
      kind,
      path: this.full(sourceFile),
      from,
      to,
      context,
    }))
    const outgoing = this.index.links(path).flatMap(link => this.outgoing(link))
    return {incoming, outgoing}
  }

  private outgoing({kind, path, sourceFile, resolvedPath, context}: ResolvedLink): LinkOccurrence[] {
    if (resolvedPath === undefined || resolvedPath === sourceFile) return []
    const {fragment} = splitAddress(path)
    const target = fragment === undefined ? undefined : this.index.documents.get(resolvedPath)
    // Without a fragment, or when the target isn't an indexed note, the place is the beginning of
    // the file.
    const {from, to} = target ? resolveWikiAnchor(target, fragment!, kind === "markdown") : {from: 0, to: 0}
    return [{kind, path: this.full(resolvedPath), from, to, context}]
  }

  async graph(pathPriorities: readonly string[], countsWikiLinks: boolean): Promise<GraphIndex> {
    await this.queue
    this.index.options.pathPriorities = pathPriorities
    const counts = ({kind}: ResolvedLink) => countsWikiLinks || kind !== "wiki"
    // Links that lead to no file drop out here; repeated ones and those to the note itself are
    // left to linkGraph.
    return linkGraph(this.root, this.signatures, path =>
      this.index
        .links(path)
        .filter(counts)
        .flatMap(({resolvedPath}) => resolvedPath ?? []),
    )
  }

  async suggest(source: string, query: string, isWiki = true): Promise<string[]> {
    await this.listed
    // Names are enough for this, so it works while the notes are still being read.
    return suggestFiles(this.index.knownFiles, source, query, isWiki)
  }
}
