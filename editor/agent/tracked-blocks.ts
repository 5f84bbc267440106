import {type ChangeDesc, MapMode, type Text} from "@codemirror/state"
import type {MarkdownBlock} from "../markdown"

/** A top-level block under a name that stays. */
export interface AgentBlock extends MarkdownBlock {
  id: string
}

/** Whether the changes took a block away whole. */
function isDeleted({from, to}: MarkdownBlock, changes: ChangeDesc): boolean {
  let isDeleted = false
  changes.iterChangedRanges((fromA, toA, fromB, toB) => {
    if (fromA < toA && fromB === toB && fromA <= from && toA >= to) isDeleted = true
  })
  return isDeleted
}

/** The blocks of a text, whose ids follow them through all edits. They are only read when somebody asks. */
export class TrackedBlocks {
  private known?: {doc: Text; blocks: readonly AgentBlock[]}
  /** What has changed since. */
  private changes?: ChangeDesc

  /** Must hear every change of the text. */
  follow(changes: ChangeDesc) {
    if (this.known) this.changes = this.changes ? this.changes.composeDesc(changes) : changes
  }

  read(doc: Text, parse: () => readonly MarkdownBlock[]): readonly AgentBlock[] {
    if (this.known?.doc === doc) return this.known.blocks
    const ids = this.survivingIds()
    const blocks = parse().map(block => ({...block, id: ids.get(block.from) ?? crypto.randomUUID()}))
    this.known = {doc, blocks}
    this.changes = undefined
    return blocks
  }

  /** The ids by the offsets where their blocks begin now. */
  private survivingIds() {
    const ids = new Map<number, string>()
    const {known, changes} = this
    if (!known || !changes) return ids
    for (const block of known.blocks) {
      if (isDeleted(block, changes)) continue
      const from = changes.mapPos(block.from, -1, MapMode.TrackDel)
      if (from !== null) ids.set(from, block.id)
    }
    return ids
  }

  /** Another text: its blocks get ids of their own. */
  reset() {
    this.known = this.changes = undefined
  }
}
