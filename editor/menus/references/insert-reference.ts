import {captureInsertion} from "../../commands"
import type {EditorContext} from "../../context"
import {isSyntaxEnabled, serializeWikiLink} from "../../markdown"
import {linkDestination, linkLabel} from "../../markdown/destination"

/** A file, or a heading in one, that the user has chosen to refer to. */
export interface ChosenReference {
  title: string
  /** An address, relative to the document; a fragment stands behind "#". */
  href: string
}

function decode(address: string) {
  try {
    return decodeURIComponent(address)
  } catch {
    return address
  }
}

/** The target of a wiki link; nothing for a file that such a link can't name, since "#" ends its path. */
function wikiTarget(href: string): string | undefined {
  const [file = "", ...fragment] = href.split("#")
  const path = decode(file)
  if (path.includes("#")) return
  const target = [path, ...fragment.map(decode)].join("#")
  return path.includes("/") && !path.startsWith(".") ? `./${target}` : target
}

/** The link to a reference, in the form that the user prefers. */
export function referenceMarkdown(editor: EditorContext, {title, href}: ChosenReference): string {
  const prefersWiki =
    editor.preferences.referenceLinkFormat === "wiki" &&
    isSyntaxEnabled(editor.syntaxOptions, "extended", "wiki_links")
  const target = prefersWiki ? wikiTarget(href) : undefined
  return target ? serializeWikiLink(target, title) : `[${linkLabel(title)}](${linkDestination(href)})`
}

/** Lets the user choose a file, and links to it where the caret was. */
export async function insertFileReference(editor: EditorContext) {
  const place = captureInsertion(editor)
  try {
    const file = await editor.referenceOptions.onPickReferenceFile?.(false)
    if (file) await place.insert(referenceMarkdown(editor, file))
  } finally {
    place.release()
  }
}
