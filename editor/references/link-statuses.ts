import {StateEffect} from "@codemirror/state"
import {decodeAddress} from "../../packages/core"
import type {LinkSource} from "../context"
import type {Reference, ReferenceChange, ReferenceResolution} from "../options"
import {Pace} from "../pace"
import {editorTexts} from "../texts"
import {readReferenceAttributes, referenceAttributes, setAttributes} from "./attributes"
import {referenceCache} from "./cache"
import {outdatedTargets} from "./paths"

/** Links have another status now, and are drawn again. */
export const linkStatusEffect = StateEffect.define()

/** So many links are remembered that don't show any more. */
const capacity = 1024
/** Milliseconds for which the first answers wait for the others, so that all are drawn at once. */
const patience = 1000
/** Questions to the application that are on their way together: thousands at once would hold up the window. */
const mostQuestions = 50

type Status = Pick<ReferenceResolution, "status" | "anchorStatus">

interface Known {
  reference: Reference
  /** Missing until the first answer. */
  found?: ReferenceResolution
  /** The question that is on its way. */
  question?: AbortController
  /** The drawing of the links for which it was asked last. */
  drawing: number
}

/** Whether the links that an editor shows lead anywhere. */
class LinkStatuses {
  private readonly known = new Map<string, Known>()
  private drawing = 0
  private readonly questions = new Set<Known>()
  private asking = 0
  private nextDrawing?: ReturnType<typeof setTimeout>
  private lastDrawing = Promise.resolve()
  /** Mark links that the editor doesn't draw itself. */
  readonly markers = new Set<() => Promise<void>>()

  constructor(private readonly editor: LinkSource) {
    referenceCache(editor).follow(change => this.renew(change))
  }

  private keyOf = (reference: Reference) => JSON.stringify([this.editor.documentId, reference])

  /** What is known so far, without asking. */
  recall(reference: Reference): Status | undefined {
    return this.known.get(this.keyOf(reference))?.found
  }

  /** What is known so far. The first time, the answer comes later, and the links are then drawn again. */
  of(reference: Reference): Status | undefined {
    const key = this.keyOf(reference)
    const known = this.known.get(key)
    if (known) {
      known.drawing = this.drawing
      return known.found
    }
    const asked: Known = {reference, drawing: this.drawing}
    this.known.set(key, asked)
    this.ask([asked])
  }

  /** The old status shows until there is a new one. */
  private renew(change: ReferenceChange) {
    const isOutdated = outdatedTargets(change)
    this.ask([...this.known.values()].filter(({found}) => !found || isOutdated(found.href)))
  }

  private ask(asked: Iterable<Known>) {
    for (const known of asked) this.questions.add(known)
    while (this.questions.size && this.asking < mostQuestions) void this.askInTurn()
  }

  private async askInTurn() {
    this.asking++
    for (const known of this.questions) {
      this.questions.delete(known)
      await this.find(known)
    }
    this.asking--
    if (this.asking || !this.nextDrawing) return
    clearTimeout(this.nextDrawing)
    this.drawAfter(0)
  }

  private async find(known: Known) {
    known.question?.abort()
    const {signal} = (known.question = new AbortController())
    const found = await referenceCache(this.editor)
      .resolve(known.reference, signal)
      .catch(() => undefined)
    if (!found || signal.aborted) return
    const old = known.found
    known.found = found
    if (found.status === old?.status && found.anchorStatus === old.anchorStatus) return
    if (!this.nextDrawing) this.drawAfter(patience)
  }

  private drawAfter(time: number) {
    this.nextDrawing = setTimeout(() => {
      this.nextDrawing = undefined
      this.lastDrawing = this.lastDrawing.then(() => this.draw()).catch(console.error)
    }, time)
  }

  private async draw() {
    if (this.editor.destroyed) return
    this.drawing++
    this.editor.view.dispatch({effects: linkStatusEffect.of(null)})
    await Promise.all(Array.from(this.markers, mark => mark()))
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
  title?: string,
): Record<string, string> {
  const found = statusesOf(editor).of(reference)
  return found ? attributesOf(editor, found, reference, title) : {}
}

/** The same for a link whose source shows: as long as it is the old one. Nobody asks where half a name leads. */
export function writtenLinkAttributes(editor: LinkSource, reference: Reference): Record<string, string> {
  const found = statusesOf(editor).recall(reference)
  return found ? attributesOf(editor, found, reference) : {}
}

function markLink(editor: LinkSource, link: Element) {
  const reference = readReferenceAttributes(link)
  if (!reference) return
  setAttributes(link, {...referenceAttributes(reference), ...linkStatusAttributes(editor, reference)})
}

/** Marks the links of rendered text that lead nowhere. */
export function markLinks(editor: LinkSource, element: Element) {
  for (const link of element.querySelectorAll("a[href]")) markLink(editor, link)
}

/** The same, and again whenever links have come to lead elsewhere. */
export function keepLinksMarked(editor: LinkSource, element: Element, signal: AbortSignal) {
  const {markers} = statusesOf(editor)
  const mark = async () => {
    const pace = new Pace()
    for (const link of element.querySelectorAll("a[href]")) {
      if (pace.isSpent) await pace.rest()
      if (signal.aborted) return
      markLink(editor, link)
    }
  }
  void mark()
  markers.add(mark)
  signal.addEventListener("abort", () => markers.delete(mark))
}

function attributesOf(
  {preferences}: LinkSource,
  {status, anchorStatus}: Status,
  {syntax, target}: Reference,
  title = syntax === "wiki" ? target : decodeAddress(target),
) {
  const {problems} = editorTexts(preferences.locale).references
  const found = [status, anchorStatus].flatMap(state =>
    state && state !== "resolved" ? problems[state] : [],
  )
  return {
    "data-reference-status": status,
    "data-reference-anchor-status": anchorStatus ?? "",
    ...(syntax === "wiki" && {"data-wiki-status": status, "data-wiki-anchor-status": anchorStatus ?? ""}),
    title: [title, ...found].join(" · "),
  }
}
