import {baseName, isMarkdownFile, splitAddress} from "../../../packages/core"
import {escapeRegex} from "../../../packages/search/escape-regex"
import {type AnchorStatus, resolveWikiAnchor} from "./anchors"
import {type DocumentLink, parseWikiDocument, type WikiDocument} from "./document"
import {
  type FileResolution,
  nameKey,
  type ResolutionOptions,
  resolveWikiFile,
  targetFiles,
  type WorkspaceFile,
} from "./resolve-file"

export interface ResolvedLink extends DocumentLink, FileResolution {
  /** Only for links with a fragment into a note. */
  anchorStatus?: AnchorStatus
}

interface UnlinkedMention {
  sourceFile: string
  from: number
  /** The line that holds it. */
  context: string
}

const fileKey = (path: string) => nameKey(baseName(path, "linux"))

/** The files that a link may mean all have one of these names. A link into its own document is nobody else's. */
const namesOf = ({path, kind}: DocumentLink) =>
  targetFiles(path, kind === "markdown")
    .map(fileKey)
    .filter(Boolean)

const lineAround = (text: string, position: number) => {
  const end = text.indexOf("\n", position)
  return text.slice(text.lastIndexOf("\n", position - 1) + 1, end < 0 ? undefined : end)
}

/**
 * The links between the notes of a workspace. They are resolved when somebody asks, so that a change costs no more
 * than reading the changed note.
 */
export class WikiWorkspaceIndex {
  readonly documents = new Map<string, WikiDocument>()
  knownFiles: readonly WorkspaceFile[] = []
  /** The documents with links that mean a name. */
  private readonly sourcesByName = new Map<string, Set<string>>()

  constructor(readonly options: Omit<ResolutionOptions, "markdown"> = {}) {}

  /** Replaces the list of files. Documents that aren't in it are dropped. */
  setFiles(files: readonly WorkspaceFile[]) {
    this.knownFiles = files
    const paths = new Set(files.map(({path}) => path))
    for (const path of [...this.documents.keys()]) if (!paths.has(path)) this.forget(path)
  }

  /** Takes the text of a note, with line feeds only. */
  update(path: string, content: string, wikiEnabled = true) {
    this.updateMany([{path, content}], wikiEnabled)
  }

  updateMany(notes: readonly {path: string; content: string}[], wikiEnabled = true) {
    this.updateParsedMany(
      notes.map(({path, content}) => ({path, document: parseWikiDocument(content, path, wikiEnabled)})),
    )
  }

  updateParsedMany(notes: readonly {path: string; document: WikiDocument}[]) {
    for (const {path, document} of notes) this.enlist(path, document)
  }

  private enlist(path: string, document: WikiDocument) {
    this.unlist(path)
    this.documents.set(path, document)
    for (const name of document.links.flatMap(namesOf)) {
      const sources = this.sourcesByName.get(name)
      if (sources) sources.add(path)
      else this.sourcesByName.set(name, new Set([path]))
    }
  }

  remove(path: string) {
    this.setFiles(this.knownFiles.filter(file => file.path !== path))
  }

  private unlist(path: string) {
    for (const name of (this.documents.get(path)?.links ?? []).flatMap(namesOf)) {
      const sources = this.sourcesByName.get(name)
      sources?.delete(path)
      if (sources?.size === 0) this.sourcesByName.delete(name)
    }
  }

  private forget(path: string) {
    this.unlist(path)
    this.documents.delete(path)
  }

  /** Finds what a target in a document leads to. */
  resolve(source: string, target: string, markdown = false): FileResolution & {anchorStatus?: AnchorStatus} {
    const file = resolveWikiFile(source, target, this.knownFiles, {...this.options, markdown})
    const {fragment} = splitAddress(target)
    const {resolvedPath} = file
    if (fragment === undefined || (resolvedPath !== undefined && !isMarkdownFile(resolvedPath))) return file
    const document = resolvedPath === undefined ? undefined : this.documents.get(resolvedPath)
    const anchorStatus = document ? resolveWikiAnchor(document, fragment, markdown).status : "unresolved"
    return {...file, anchorStatus}
  }

  private resolved = (link: DocumentLink): ResolvedLink => ({
    ...link,
    ...this.resolve(link.sourceFile, link.path, link.kind === "markdown"),
  })

  /** The links of a document. */
  links(path: string): ResolvedLink[] {
    return (this.documents.get(path)?.links ?? []).map(this.resolved)
  }

  /** The links of other documents that lead to a file. */
  backlinks(path: string): ResolvedLink[] {
    const name = fileKey(path)
    return [...(this.sourcesByName.get(name) ?? [])]
      .filter(source => source !== path)
      .flatMap(source => this.documents.get(source)!.links)
      .filter(link => namesOf(link).includes(name))
      .map(this.resolved)
      .filter(({resolvedPath}) => resolvedPath === path)
  }

  /** Where other documents write the name of a note without linking to it. */
  unlinkedMentions(path: string): UnlinkedMention[] {
    const name = baseName(path, "linux").replace(/\.md$/i, "")
    if (!name) return []
    const pattern = new RegExp(escapeRegex(name), "giu")
    return [...this.documents].flatMap(([sourceFile, {content, links}]) => {
      const mentions: UnlinkedMention[] = []
      if (sourceFile === path) return mentions
      for (const {index: from} of content.matchAll(pattern))
        if (!links.some(link => link.from <= from && from < link.to))
          mentions.push({sourceFile, from, context: lineAround(content, from)})
      return mentions
    })
  }
}
