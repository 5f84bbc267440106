import {decodeAddress} from "../../../packages/core"
import {captureInsertion} from "../../commands"
import type {EditorContext, EditorWith} from "../../context"
import {isSyntaxEnabled, serializeWikiLink} from "../../markdown"
import {linkDestination, linkLabel} from "../../markdown/destination"
import type {ChosenReference} from "./chosen-reference"
import {chooseHeading} from "./heading-dialog"

/** The target of a wiki link; nothing for a file that such a link can't name, since "#" ends its path. */
function wikiTarget(href: string): string | undefined {
  const [file = "", ...fragment] = href.split("#")
  const path = decodeAddress(file)
  if (path.includes("#")) return
  const target = [path, ...fragment.map(decodeAddress)].join("#")
  return path.includes("/") && !path.startsWith(".") ? `./${target}` : target
}

/** The link to a reference, in the form that the user prefers. */
function referenceMarkdown(
  editor: EditorWith<"preferences" | "syntaxOptions">,
  {title, href}: ChosenReference,
): string {
  const prefersWiki =
    editor.preferences.referenceLinkFormat === "wiki" &&
    isSyntaxEnabled(editor.syntaxOptions, "extended", "wiki_links")
  const target = prefersWiki ? wikiTarget(href) : undefined
  return target ? serializeWikiLink(target, title) : `[${linkLabel(title)}](${linkDestination(href)})`
}

/** Lets the user choose a file or a heading, and links to it where the caret was. */
export async function insertReference(editor: EditorContext, kind: "file" | "heading") {
  const place = captureInsertion(editor)
  const insert = (chosen?: ChosenReference) => chosen && place.insert(referenceMarkdown(editor, chosen))
  try {
    // Who hands the text over waits for a file that is being chosen, not for a dialog that stands open.
    const heading = kind === "heading" ? await chooseHeading(editor) : undefined
    await editor.runHostTask(async () =>
      insert(
        heading ?? (kind === "file" ? await editor.referenceOptions.onPickReferenceFile?.(false) : undefined),
      ),
    )
  } finally {
    place.release()
  }
}
