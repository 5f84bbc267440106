import {type EditorView, ViewPlugin} from "@codemirror/view"
import {encodePathUri, fileAddress, isLocalReference, isOnForeignMachine} from "../../packages/core"
import type {EditorWith, LinkSource} from "../context"
import type {Reference, ReferenceChange, ReferenceFile, ReferenceResolution} from "../options"
import {changedFiles, normalizeReferencePath, outdatedTargets} from "./paths"
import {SharedRead} from "./shared-read"

const mostFiles = 12
const mostBytes = 8 * 1024 * 1024
const mostResolutions = 1024

/** Puts a value last, and drops the first ones while there are too many. */
function remember<Value>(map: Map<string, Value>, key: string, value: Value, most: number) {
  map.delete(key)
  map.set(key, value)
  if (map.size > most) map.delete(map.keys().next().value!)
}

const sizeOf = ({url = "", content = ""}: ReferenceFile) => 2 * (url.length + content.length)

/** Pages are files here, and so "//host/a.png" would be one on another machine: in documents it is a web address. */
const webAddress = (address: string) => (address.startsWith("//") ? `https:${address}` : address)

/** The folder of the document that an editor shows, as far as its page tells. */
export function documentDirectory({view, options}: EditorWith<"options" | "view">): string {
  // The first links are drawn before the editor has its view.
  const element = (view as EditorView | undefined)?.dom ?? options.element
  return element.closest<HTMLElement>("[data-qz-document-dir]")?.dataset["qzDocumentDir"] ?? ""
}

/** What an editor knows of the files that its document refers to. */
export class ReferenceCache {
  private readonly resolutions = new Map<string, ReferenceResolution>()
  private readonly files = new Map<string, ReferenceFile>()
  private readonly reads = new Map<string, SharedRead<ReferenceFile | undefined>>()
  private readonly followers = new Set<(change: ReferenceChange) => void>()
  /** Rises with every change: an answer that was on its way then may be an old one. */
  private revision = 0
  /** What the answers depend on beside the files. */
  private place = ""

  constructor(private readonly editor: LinkSource) {}

  private get options() {
    return this.editor.referenceOptions
  }

  /** Nothing is kept that nobody would say to be outdated. */
  private get canKeep() {
    return this.options.onReferenceChange !== undefined
  }

  /** Hears of changes after the outdated files are forgotten. Answers a function that ends it. */
  follow(listener: (change: ReferenceChange) => void): () => void {
    this.followers.add(listener)
    return () => this.followers.delete(listener)
  }

  change(change: ReferenceChange) {
    this.revision++
    const isOutdated = outdatedTargets(change)
    for (const [key, {href}] of this.resolutions) if (isOutdated(href)) this.resolutions.delete(key)
    const hasChanged = changedFiles(change)
    for (const [key, {href}] of this.files) if (hasChanged(href)) this.files.delete(key)
    // Who waits gets the answer all the same; who asks from now on gets a new one.
    this.reads.clear()
    for (const follower of [...this.followers]) follower(change)
  }

  clear() {
    this.revision++
    for (const read of this.reads.values()) read.cancel()
    for (const map of [this.reads, this.files, this.resolutions]) map.clear()
  }

  /** The same references mean other files in another document or folder. */
  private settle() {
    const place = `${this.editor.documentId}\0${documentDirectory(this.editor)}`
    if (place !== this.place) this.clear()
    this.place = place
  }

  /** Finds what a reference leads to; nothing for web addresses, and where nobody can tell. */
  async resolve(reference: Reference, signal: AbortSignal): Promise<ReferenceResolution | undefined> {
    signal.throwIfAborted()
    this.settle()
    const {target, syntax, sourceHref} = reference
    if (syntax === "markdown" && !isLocalReference(target) && !target.startsWith("#")) return
    const key = JSON.stringify([syntax, target, sourceHref])
    const known = this.resolutions.get(key)
    if (known) return known
    const {revision, options} = this
    const resolution = options.onResolveReferenceTarget
      ? await options.onResolveReferenceTarget(reference, signal)
      : syntax === "wiki" && sourceHref === undefined
        ? await options.onResolveReference?.(target, signal)
        : undefined
    signal.throwIfAborted()
    if (resolution && this.canKeep && revision === this.revision)
      remember(this.resolutions, key, resolution, mostResolutions)
    return resolution
  }

  /** Reads what a reference leads to; nothing when there is no such file. */
  async load(reference: Reference, signal: AbortSignal, isImage = false): Promise<ReferenceFile | undefined> {
    const resolution = await this.resolve(reference, signal)
    const {target, syntax} = reference
    if (resolution?.status === "unresolved") return
    if (resolution?.status === "ambiguous") return {title: target, kind: "file", status: "ambiguous"}
    if (isImage && syntax === "markdown" && !isLocalReference(target) && !target.startsWith("#"))
      return {title: target, kind: "image", href: target, url: webAddress(target)}

    const key = resolution?.href ? normalizeReferencePath(resolution.href) : JSON.stringify(reference)
    const file = this.files.get(key) ?? (await this.read(key, reference, resolution, isImage).join(signal))
    if (file && this.files.has(key)) remember(this.files, key, file, mostFiles)
    return file && {...file, ...(resolution && definedOf(resolution))}
  }

  private read(
    key: string,
    reference: Reference,
    resolution: ReferenceResolution | undefined,
    isImage: boolean,
  ) {
    const running = this.reads.get(key)
    if (running) return running
    const {revision} = this
    const read: SharedRead<ReferenceFile | undefined> = new SharedRead(
      async signal => {
        const file = await this.readFile(reference, resolution, isImage, signal)
        const isWhole = file && !signal.aborted && (file.status ?? "resolved") === "resolved"
        if (isWhole && this.canKeep && revision === this.revision) this.keep(key, file)
        return file
      },
      () => this.reads.get(key) === read && this.reads.delete(key),
    )
    this.reads.set(key, read)
    return read
  }

  private keep(key: string, file: ReferenceFile) {
    if (sizeOf(file) > mostBytes) return
    remember(this.files, key, file, mostFiles)
    let bytes = 0
    for (const kept of this.files.values()) bytes += sizeOf(kept)
    for (const [oldest, kept] of this.files) {
      if (bytes <= mostBytes) return
      bytes -= sizeOf(kept)
      this.files.delete(oldest)
    }
  }

  private async readFile(
    {target, syntax, sourceHref}: Reference,
    resolution: ReferenceResolution | undefined,
    isImage: boolean,
    signal: AbortSignal,
  ): Promise<ReferenceFile | undefined> {
    const address = resolution?.href ?? target
    const {onReadReference} = this.options
    if (onReadReference) {
      const hint = syntax === "wiki" && !resolution?.href ? syntax : undefined
      return (await onReadReference.call(this.options, address, signal, hint, sourceHref)) ?? undefined
    }
    return isImage ? this.imageBeside(target, address) : undefined
  }

  /** Without an application that reads files, pictures show by their place beside the document. */
  private imageBeside(title: string, address: string): ReferenceFile | undefined {
    const path = normalizeReferencePath(address.replace(/^file:\/\/(?:\/(?=[a-z]:))?/i, ""))
    const folder = documentDirectory(this.editor)
    const isFullPath = /^(?:\/|[a-z]:\/)/i.test(path)
    if (!isFullPath && !folder) return
    const full = isFullPath ? path : normalizeReferencePath(`${folder}/${path}`, false)
    if (isOnForeignMachine(full, [folder])) return
    return {title, kind: "image", href: encodePathUri(full), url: fileAddress(full)}
  }
}

/** What a resolution says of a file, without what it doesn't. */
const definedOf = ({href, status, anchorStatus}: ReferenceResolution) => ({
  ...(href !== undefined && {href}),
  status,
  ...(anchorStatus && {anchorStatus}),
})

const caches = new WeakMap<object, ReferenceCache>()

export function referenceCache(editor: LinkSource): ReferenceCache {
  let cache = caches.get(editor)
  if (!cache) caches.set(editor, (cache = new ReferenceCache(editor)))
  return cache
}

/** Keeps what an editor knows of other files up to date while its view lives. */
export const referenceInvalidationPlugin = (editor: LinkSource) =>
  ViewPlugin.define(() => {
    const cache = referenceCache(editor)
    const stop = editor.referenceOptions.onReferenceChange?.(change => cache.change(change))
    return {
      destroy() {
        stop?.()
        cache.clear()
      },
    }
  })
