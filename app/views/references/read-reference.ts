import type {Reference, ReferenceFile, ReferenceResolution} from "../../../editor/api"
import {
  baseName,
  decodeAddress,
  encodeAddress,
  encodePathUri,
  extensionOf,
  fileAddress,
  imageTypeForPath,
  isMarkdownFile,
  isOnForeignMachine,
  resolveFileReference,
  splitAddress,
  withLineFeeds,
} from "../../../packages/core"
import type {LinkTarget} from "../../../packages/core/channels/links"
import {documentsApi, fsApi, linksApi} from "../../services"
import {linkScope} from "./link-scope"

const textExtensions = new Set("txt json yaml yml toml csv ts js css html xml log".split(" "))

/** The path of the file in which a reference stands. */
export const sourceOf = (document: string, sourceHref?: string) =>
  sourceHref === undefined ? document : decodeAddress(splitAddress(sourceHref).path)

const hrefOf = ({path, fragment}: LinkTarget, syntax: Reference["syntax"]) => {
  if (path === undefined) return
  const encoded = syntax === "wiki" && fragment !== undefined ? encodeAddress(fragment) : fragment
  return encodePathUri(path) + (encoded === undefined ? "" : `#${encoded}`)
}

/** Finds what a reference in a document leads to. */
export async function resolveReferenceTarget(
  document: string,
  {target, syntax, sourceHref}: Reference,
  signal?: AbortSignal,
): Promise<ReferenceResolution> {
  const link = {source: sourceOf(document, sourceHref), target, syntax}
  const found = await linksApi.resolve(linkScope(), link)
  signal?.throwIfAborted()
  const {status, anchorStatus, candidates} = found
  return {status, href: hrefOf(found, syntax), anchorStatus, candidates}
}

/** What can be shown of a file; null when there is none. */
export async function readReferencePreview(
  source: string,
  href: string,
  signal: AbortSignal,
): Promise<ReferenceFile | null> {
  const path = resolveFileReference(source, href)
  if (isOnForeignMachine(path, [source, linkScope().root])) return null
  const status = await fsApi.stat(path).catch(() => null)
  signal.throwIfAborted()
  if (!status) return null
  const file = {title: baseName(path), href: encodePathUri(path)}
  const isPdf = extensionOf(path) === "pdf"
  // The time makes another address of a changed file: the page would show what it remembers of the old one.
  if (isPdf || imageTypeForPath(path))
    return {...file, kind: isPdf ? "pdf" : "image", url: `${fileAddress(path)}?${status.mtime.getTime()}`}
  const isMarkdown = isMarkdownFile(path)
  if (!isMarkdown && !textExtensions.has(extensionOf(path))) return {...file, kind: "file"}
  const content = withLineFeeds(await documentsApi.read(path))
  signal.throwIfAborted()
  return {...file, kind: isMarkdown ? "markdown" : "text", content}
}
