import {StateEffect} from "@codemirror/state"
import type {LinkSource} from "../context"
import type {Reference, ReferenceResolution} from "../options"
import {readReferenceAttributes, referenceAttributes, setAttributes} from "./attributes"
import {referenceCache} from "./cache"

/** Links have another status now, and are drawn again. */
export const linkStatusEffect = StateEffect.define()

/** So many links are remembered that don't show any more. */
const capacity = 1024
/** Milliseconds for which the first answers wait for the others, so that all are drawn at once. */
const patience = 300

type Status = Pick<ReferenceResolution, "status" | "anchorStatus">

interface Known {
  reference: Reference
  /** Missing until the first answer. */
  status?: Status
  /** The drawing of the links for which it was asked last. */
  drawing: number
}

/** Whether the links that an editor shows lead anywhere. */
class LinkStatuses {
  private readonly known = new Map<string, Known>()
  private drawing = 0
  private asking = 0
  private nextDrawing?: ReturnType<typeof setTimeout>
  /** Mark links that the editor doesn't draw itself. */
  readonly markers = new Set<() => void>()
  private asked = new AbortController()

  constructor(private readonly editor: LinkSource) {
    referenceCache(editor).follow(() => this.renew())
  }

  private keyOf = (reference: Reference) => JSON.stringify([this.editor.documentId, reference])

  /** What is known so far, without asking. */
  recall(reference: Reference): Status | undefined {
    return this.known.get(this.keyOf(reference))?.status
  }

  /** What is known so far. The first time, the answer comes later, and the links are then drawn again. */
  of(reference: Reference): Status | undefined {
    const key = this.keyOf(reference)
    const known = this.known.get(key)
    if (known) {
      known.drawing = this.drawing
      return known.status
    }
    const asked: Known = {reference, drawing: this.drawing}
    this.known.set(key, asked)
    void this.ask(asked)
  }

  /** The old status shows until there is a new one. */
  private renew() {
    this.asked.abort()
    this.asked = new AbortController()
    for (const known of this.known.values()) void this.ask(known)
  }

  private async ask(known: Known) {
    this.asking++
    const resolution = await referenceCache(this.editor)
      .resolve(known.reference, this.asked.signal)
      .catch(() => undefined)
    this.asking--
    const {status, anchorStatus} = resolution ?? known.status ?? {}
    if (status && (known.status?.status !== status || known.status.anchorStatus !== anchorStatus)) {
      known.status = {status, anchorStatus}
      this.nextDrawing ??= setTimeout(() => this.draw(), patience)
    }
    if (this.asking || !this.nextDrawing) return
    clearTimeout(this.nextDrawing)
    this.nextDrawing = setTimeout(() => this.draw())
  }

  private draw() {
    this.nextDrawing = undefined
    if (this.editor.destroyed) return
    this.drawing++
    this.editor.view.dispatch({effects: linkStatusEffect.of(null)})
    for (const mark of this.markers) mark()
    this.forget()
  }

  /** All links that show were just asked for. Whoever forgot one of them would ask again, and draw again, for ever. */
  private forget() {
    for (const [key, {drawing}] of this.known) {
      if (this.known.size <= capacity) return
      if (drawing !== this.drawing) this.known.delete(key)
    }
  }
}

const statuses = new WeakMap<object, LinkStatuses>()

function statusesOf(editor: LinkSource) {
  let known = statuses.get(editor)
  if (!known) statuses.set(editor, (known = new LinkStatuses(editor)))
  return known
}

/** The attributes by which links that lead nowhere are marked. */
export function linkStatusAttributes(
  editor: LinkSource,
  reference: Reference,
  title = reference.target,
): Record<string, string> {
  const found = statusesOf(editor).of(reference)
  return found ? attributesOf(found, reference, title) : {}
}

/** The same for a link whose source shows: as long as it is the old one. Nobody asks where half a name leads. */
export function writtenLinkAttributes(editor: LinkSource, reference: Reference): Record<string, string> {
  const found = statusesOf(editor).recall(reference)
  return found ? attributesOf(found, reference, reference.target) : {}
}

/** Marks the links of rendered text that lead nowhere. */
export function markLinks(editor: LinkSource, element: Element) {
  for (const link of element.querySelectorAll("a[href]")) {
    const reference = readReferenceAttributes(link)
    if (!reference) continue
    setAttributes(link, {...referenceAttributes(reference), ...linkStatusAttributes(editor, reference)})
  }
}

/** The same, and again whenever links have come to lead elsewhere. */
export function keepLinksMarked(editor: LinkSource, element: Element, signal: AbortSignal) {
  const {markers} = statusesOf(editor)
  const mark = () => markLinks(editor, element)
  mark()
  markers.add(mark)
  signal.addEventListener("abort", () => markers.delete(mark))
}

function attributesOf({status, anchorStatus}: Status, {syntax}: Reference, title: string) {
  const problems = [status, anchorStatus].filter(state => state && state !== "resolved")
  return {
    "data-reference-status": status,
    "data-reference-anchor-status": anchorStatus ?? "",
    ...(syntax === "wiki" && {"data-wiki-status": status, "data-wiki-anchor-status": anchorStatus ?? ""}),
    title: [title, ...problems].join(" · "),
  }
}
