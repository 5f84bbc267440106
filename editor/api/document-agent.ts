/*
 * Gives the editor's text stable handles: block ids, ids of captured selections, and a revision
 * that callers send back with their edits. Reads of blocks go through `read`, which pairs the
 * present text with the tracked blocks, while `follow` carries those along with each transaction
 * and `forget` drops them. Selections are stored in `captures`, and the id given out is later
 * resolved to a range or handed to `placeEdit`. The context selection lives in the view's state,
 * and events on the editor's element tell listeners when it changes or goes.
 */
import type {Transaction} from "@codemirror/state"
import {EditorView} from "@codemirror/view"
import type {TableCell} from "../agent/captures"
import {contextRangeOf} from "../agent/context-range"
import {
  blockRange,
  type DocumentReading,
  headingTree,
  searchBlocks,
  sectionEnd,
} from "../agent/document-reads"
import {type ProposedEdit, placeEdit, type ReviewProposal} from "../agent/proposals"
import {type DocumentReference, pluginReferenceForLink, readReferences} from "../agent/references"
import type {TextRangeRequest} from "../agent/text-range"
import {type AgentBlock, TrackedBlocks} from "../agent/tracked-blocks"
import {validateMarkdown} from "../agent/validate-markdown"
import {keyboardOf} from "../keyboard"
import {readBlocks, readLinkReferences} from "../markdown/block-index/compute"
import {validatePlantUml} from "../markdown/plantuml"
import {Pace} from "../pace"
import type {TextRange} from "../syntax"
import {focusedTable} from "../visual"
import {EditorSurface} from "./surface"

/** A selection under an id that holds until its text changes. */
export interface CapturedSelection {
  /**
   * Comes from `captures.add`, and `resolveCapturedSelection` turns it back into positions.
   */
  selectionId: string
  /**
   * True for a mere caret. `markdown` is an empty string then, but the id still names the place.
   */
  empty: boolean
  markdown: string
  /** The blocks that it touches. */
  blockIds: string[]
}

/**
 * The names under which block types are given out. A type that isn't listed keeps its own name.
 */
const agentTypes: Record<string, string> = {fence: "code_block", math: "code_block", html_block: "html"}
const pluginLanguages = ["folivant-plugin", "qz-plugin"]

/**
 * `findReferences` can yield undefined between the references it finds, which callers have to
 * leave out.
 */
const isReference = (found: DocumentReference | undefined) => found !== undefined
/** Long work pauses after so many milliseconds. */
const STEP_MS = 10

/**
 * The document as the assistant and plugins see it: they read it in pieces, remember places in it, and propose edits
 * that the user accepts or rejects one by one.
 */
export abstract class DocumentAgent extends EditorSurface {
  /**
   * Keeps ids on their blocks between reads, so an id handed out earlier can still be used after
   * edits elsewhere.
   */
  private readonly trackedBlocks = new TrackedBlocks()
  /** The cells that the user has selected in a table, whose text has no selection. */
  private tableSelection?: CapturedSelection

  protected override follow(transaction: Transaction) {
    const {changes, startState, state} = transaction
    // Happens on each transaction, even one that only moves the caret: marked cells don't survive
    // it.
    this.tableSelection = undefined
    this.trackedBlocks.follow(changes)
    super.follow(transaction)
    // The range is taken from the state before the transaction, so that it can be compared with
    // the one after it. With cells in it, listeners are told on each transaction. The second event
    // comes only from the transaction that makes the range disappear.
    const context = contextRangeOf(startState)
    if (context?.cells) this.notify("qz-ai-table-context")
    if (context && !contextRangeOf(state)) this.notify("qz-ai-context-invalidated", true)
  }

  protected override forget() {
    // Read before the base class forgets, because the getter looks at the view's state, which may
    // hold no context afterwards. The event is sent at the end, when everything here is reset.
    const {tableContext} = this
    super.forget()
    this.tableSelection = undefined
    this.trackedBlocks.reset()
    if (tableContext) this.notify("qz-ai-table-context")
  }

  /** Marked cells are what is selected until the user points elsewhere in the text, or moves there. */
  protected override noteUse(event: PointerEvent | KeyboardEvent) {
    super.noteUse(event)
    // Only keyboard events have a `key`. The pattern is tied to the start of the name, so `Arrow`
    // covers ArrowLeft and `Page` covers PageUp. Of the pointer's buttons just the main one
    // counts, so a right click leaves the marked cells selected.
    const isElsewhere =
      "key" in event
        ? /^(?:Arrow|Page|Home|End|Escape)/.test(event.key) ||
          ((event.ctrlKey || event.metaKey) && event.key === "a")
        : event.button === 0
    if (isElsewhere) this.clearTableSelection()
  }

  protected placeEdit(edit: ProposedEdit) {
    const {text, captures, syntaxOptions} = this
    // Passed as a function, so the blocks are read only if placing the edit asks for them.
    const blocks = () => this.read().blocks
    const parse = (markdown: string) => readBlocks(markdown, syntaxOptions)
    // `captures.get` is handed over detached from its object, so it has to work without being
    // called as a method.
    return placeEdit({text, blocks, capture: captures.get, parse}, edit)
  }

  private notify(event: string, bubbles = false) {
    // Without `bubbles` the event reaches listeners on the editor's element, but none that wait
    // for it further up in the page.
    this.view.dom.dispatchEvent(new CustomEvent(event, {bubbles}))
  }

  // ------------------------------------------------------------------------------ reading

  private read(): DocumentReading {
    this.assertActive()
    const {text} = this
    // `cachedBlocks` is passed as a callback: the tracker decides by the document whether it needs
    // the blocks computed.
    return {text, blocks: this.trackedBlocks.read(text.doc, () => this.cachedBlocks(text.text))}
  }

  private get identity() {
    const {documentId, revision} = this
    return {documentId, revision}
  }

  private describe({text}: DocumentReading, {id, from, to, type, language}: AgentBlock) {
    const markdown = text.slice(from, to)
    // Matches only when the whole paragraph is a single link. `[My \] note](x:1)` gives the label
    // `My \] note`, still escaped, and the target `x:1`; any word before or after it, or a `)`
    // within the target, makes it an ordinary paragraph.
    const link = type === "paragraph" && /^\[((?:\\.|[^\\\]])+)\]\(([^)]+)\)$/.exec(markdown)
    // Either a fence in a plugin language or a lone link that belongs to one of the document's
    // plugins. For other block types `link` is false, so the plugins aren't asked.
    const isPlugin =
      pluginLanguages.includes(language ?? "") ||
      (link && pluginReferenceForLink(link[2]!, link[1]!, this.documentPlugins))
    return {id, type: isPlugin ? "plugin_reference" : (agentTypes[type] ?? type), markdown}
  }

  getDocumentInfo() {
    const {text, blocks} = this.read()
    const {length, lines} = text.doc
    return {
      ...this.identity,
      readOnly: this.isReadOnly(),
      blockCount: blocks.length,
      nonEmptyBlockCount: blocks.filter(({from, to}) => text.slice(from, to).trim()).length,
      characters: length,
      totalLines: lines,
    }
  }

  /** What is known without reading the blocks. */
  getTextDocumentInfo() {
    this.assertActive()
    const {lines} = this.view.state.doc
    return {...this.identity, readOnly: this.isReadOnly(), language: "markdown", totalLines: lines}
  }

  listBlocks(offset = 0, limit = 100) {
    const isCount = (value: number, first: number) => Number.isInteger(value) && value >= first
    // Fractions and NaN are refused along with negative numbers, and a page holds at most 200
    // blocks. An offset behind the last block is no error: the list is empty, and `total` tells
    // the caller where the end is. With 250 blocks, offset 200 and limit 100 give 50.
    if (!isCount(offset, 0) || !isCount(limit, 1) || limit > 200) throw new Error("Invalid block pagination")
    const reading = this.read()
    const blocks = reading.blocks.slice(offset, offset + limit).map(block => ({
      id: block.id,
      type: this.describe(reading, block).type,
      characters: block.to - block.from,
    }))
    return {...this.identity, total: reading.blocks.length, blocks}
  }

  getDocumentOutline() {
    return {headings: headingTree(this.read()), ...this.identity}
  }

  readRange(startBlockId: string, endBlockId = startBlockId) {
    const reading = this.read()
    const {blocks, markdown} = blockRange(reading, startBlockId, endBlockId)
    const described = blocks.map(block => this.describe(reading, block))
    return {...this.identity, blocks: described, markdown, startBlockId, endBlockId}
  }

  readSection(headingId: string) {
    // A section is read as the range from its heading to the last block that `sectionEnd` names.
    return this.readRange(headingId, sectionEnd(this.read(), headingId))
  }

  searchDocument(query: string, limit = 20) {
    return {matches: searchBlocks(this.read(), query, limit), ...this.identity}
  }

  private findReferences(blockIds?: string[]) {
    const {text, blocks} = this.read()
    // No list means all blocks, but an empty list means none, as an empty set still counts as
    // given.
    const wanted = blockIds && new Set(blockIds)
    const chosen = wanted ? blocks.filter(({id}) => wanted.has(id)) : blocks
    // The set merges ids given twice, so comparing sizes finds only unknown ones: `["a", "a"]`
    // passes if "a" exists. The limit of 100 counts the ids as given. The chosen blocks stay in
    // document order, whatever order was asked for.
    if (wanted && (blockIds.length > 100 || chosen.length < wanted.size))
      throw new Error("Invalid reference block IDs")
    const {parser, documentPlugins, syntaxOptions} = this
    // Definitions are read from the whole text, because a link in a chosen block may be defined in
    // a block that wasn't chosen.
    const definitions = readLinkReferences(text.text, syntaxOptions)
    return readReferences(
      chosen,
      (source, type) =>
        type === "inline" ? parser.inline(source, undefined, definitions) : parser.html(source),
      documentPlugins,
    )
  }

  getDocumentReferences(blockIds?: string[]) {
    return {...this.identity, references: [...this.findReferences(blockIds)].filter(isReference)}
  }

  /** The same in small steps: a text with thousands of links holds nobody up. */
  async collectDocumentReferences(blockIds?: string[]) {
    // Taken before the first pause, together with the blocks. The user may write during the
    // pauses, and the answer must name the revision that it was read from.
    const {identity} = this
    const references: DocumentReference[] = []
    const pace = new Pace(STEP_MS)
    for (const reference of this.findReferences(blockIds)) {
      if (reference) references.push(reference)
      // Also checked where nothing was found, so that long stretches without references pause too.
      if (pace.isSpent) await pace.rest()
    }
    return {...identity, references}
  }

  getDocumentSnapshot() {
    const reading = this.read()
    const blocks = reading.blocks.map(block => this.describe(reading, block))
    return {...this.identity, markdown: reading.text.raw, readOnly: this.isReadOnly(), blocks}
  }

  getBlocks(ids: string[]) {
    const reading = this.read()
    // Answers in the order of the ids, with repeats, and throws at the first unknown one.
    return ids.map(id => this.describe(reading, this.blockOf(reading, id)))
  }

  private blockOf({blocks}: DocumentReading, wanted: string): AgentBlock {
    const block = blocks.find(({id}) => id === wanted)
    if (!block) throw new Error("Unknown block ID")
    return block
  }

  /** Shows a block. The caret goes there too, unless the user writes: then it stays where it is. */
  revealBlock(id: string) {
    const {view} = this
    const {from} = this.blockOf(this.read(), id)
    const {isWriting} = keyboardOf(view.dom.ownerDocument)
    view.dispatch({
      selection: isWriting ? undefined : {anchor: from},
      effects: EditorView.scrollIntoView(from, {y: "center"}),
    })
    if (!isWriting) this.focus()
  }

  /** What a text would become in the document, and what looks wrong in it. */
  validateMarkdown(markdown: string) {
    this.assertActive()
    return validateMarkdown(markdown, this.parser)
  }

  /** Asks the server that draws the user's diagrams whether it can draw this one. */
  validateDiagram(language: string, source: string) {
    this.assertActive()
    // Thrown at once, before any server is asked.
    if (language !== "plantuml") throw new Error("Unsupported diagram language")
    const validate = this.options.validatePlantUml ?? validatePlantUml
    return validate(source, this.getPlantumlServer())
  }

  // ------------------------------------------------------------------------------ places in the text

  private blockIdsIn({blocks}: DocumentReading, {from, to}: TextRange) {
    // Blocks that only touch the range at an edge don't count. With blocks at 0–5 and 7–12, the
    // range 4–8 gives both and 5–7 neither; a caret at 3 is in the first, a caret at 0 in none.
    return blocks.filter(block => block.from < to && block.to > from).map(({id}) => id)
  }

  private capture({from, to}: TextRange): CapturedSelection {
    const reading = this.read()
    return {
      selectionId: this.captures.add({from, to, kind: "selection"}),
      empty: from === to,
      markdown: reading.text.slice(from, to),
      blockIds: this.blockIdsIn(reading, {from, to}),
    }
  }

  /** Text that is selected in a table's cell counts: the document's own caret waits in front of the table then. */
  getSelection(): CapturedSelection {
    // Without a focused table both ends are 0, which reads as nothing selected in a cell, and the
    // document's main selection is used.
    const {anchor, head} = focusedTable(this.view)?.selected ?? {anchor: 0, head: 0}
    const isInCell = anchor !== head
    // A selection made backwards has its head first: anchor 12 and head 7 become 7 to 12.
    return this.capture(
      isInCell ? {from: Math.min(anchor, head), to: Math.max(anchor, head)} : this.view.state.selection.main,
    )
  }

  getDocumentSelection(): CapturedSelection {
    return this.capture({from: 0, to: this.view.state.doc.length})
  }

  readTextRange(request: TextRangeRequest) {
    this.assertActive()
    const range = this.captures.readTextRange(this.text, this.revision, request)
    return {...this.getTextDocumentInfo(), ...range}
  }

  resolveCapturedSelection(id: string): TextRange | undefined {
    const capture = this.captures.get(id)
    // Selected cells aren't one stretch of text, so their id gives undefined here, just like an
    // unknown one.
    return capture && capture.kind !== "table" ? {from: capture.from, to: capture.to} : undefined
  }

  /** @param markdown the text of the selected cells */
  rememberTableSelection(range: TextRange, markdown: string, cells: readonly TableCell[]) {
    // Comes first because it throws if the editor is no longer active, and then nothing is
    // captured.
    const blockIds = this.blockIdsIn(this.read(), range)
    const selectionId = this.captures.add({...range, kind: "table", cells})
    this.tableSelection = {selectionId, markdown, empty: false, blockIds}
  }

  clearTableSelection() {
    this.tableSelection = undefined
  }

  /** What the user has selected, if anything. */
  getSelectionContext(): CapturedSelection | null {
    const {tableSelection} = this
    // Remembered cells count only while their capture still exists. After that the ordinary
    // selection is used if the user made one, and otherwise the answer is null.
    if (tableSelection && this.captures.get(tableSelection.selectionId)) return tableSelection
    return this.userSelected ? this.getSelection() : null
  }

  get contextRange(): TextRange | null {
    const range = contextRangeOf(this.view.state)
    // One context range is kept in the state, and this getter and `tableContext` share it out by
    // whether it has cells. At most one of them answers anything but null.
    return range?.cells ? null : range
  }

  get tableContext(): {from: number; cells: readonly TableCell[]} | null {
    const range = contextRangeOf(this.view.state)
    return range?.cells ? {from: range.from, cells: range.cells} : null
  }

  override setContextSelection(id?: string | null) {
    // Kept from before the change, to compare the list itself and not its contents. Listeners hear
    // of a context that gains, loses or swaps its cells, but not of one that never had any.
    const {cells} = this.tableContext ?? {}
    super.setContextSelection(id)
    if (cells !== this.tableContext?.cells) this.notify("qz-ai-table-context")
    this.refreshVisual()
  }

  /** Makes all edits at once. */
  applyChanges(proposal: ReviewProposal) {
    this.reviews.apply(proposal)
    // Taken after the edits, so the caller gets the new revision and block ids to go on with.
    return this.getDocumentSnapshot()
  }

  get reviewOperations() {
    return this.reviews.operations
  }
}
