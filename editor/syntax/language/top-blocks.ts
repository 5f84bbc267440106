// The blocks of a whole document stand in its tree as nested groups without a name. Most ways through a tree pass over
// one block after the other; these go straight to the place.
import {Tree} from "@lezer/common"

export interface Range {
  from: number
  to: number
}

export interface Block extends Range {
  /** Nothing for small ones that are packed together. */
  name?: string
}

/** A block, or a group of blocks that are reused together, and where it starts. */
export interface Piece {
  tree: Tree
  from: number
}

const isGroup = (tree: Tree["children"][number]): tree is Tree =>
  tree instanceof Tree && tree.type.isAnonymous

/** Collects the blocks of a tree that start in a range, in groups as large as possible. */
export function collectBlocks(tree: Tree, at: number, {from, to}: Range, found: Piece[]) {
  for (let index = 0; index < tree.children.length; index++) {
    const child = tree.children[index] as Tree
    const start = at + tree.positions[index]!
    if (start >= to) break
    if (start + child.length < from) continue
    if (!isGroup(child)) {
      if (start >= from) found.push({tree: child, from: start})
    } else if (start >= from && lastBlockStart(child, start) < to) found.push({tree: child, from: start})
    else collectBlocks(child, start, {from, to}, found)
  }
}

function lastBlockStart(group: Tree, at: number): number {
  const last = group.children.length - 1
  const child = group.children[last]!
  const start = at + group.positions[last]!
  return isGroup(child) ? lastBlockStart(child, start) : start
}

/** The last block that starts at or before a position, or nothing. */
export function blockBefore(tree: Tree, at: number, position: number): Block | undefined {
  for (let index = tree.children.length - 1; index >= 0; index--) {
    const child = tree.children[index]!
    const from = at + tree.positions[index]!
    if (from > position) continue
    return isGroup(child)
      ? blockBefore(child, from, position)
      : {from, to: from + child.length, name: child instanceof Tree ? child.type.name : undefined}
  }
}

/** The first block that starts at or after a position, or nothing. */
export function blockAfter(tree: Tree, at: number, position: number): Range | undefined {
  for (let index = 0; index < tree.children.length; index++) {
    const child = tree.children[index]!
    const from = at + tree.positions[index]!
    if (from + child.length < position) continue
    const found = isGroup(child)
      ? blockAfter(child, from, position)
      : from >= position && {from, to: from + child.length}
    if (found) return found
  }
}

/** A document's tree with only the blocks that a range touches, at their places. */
export function blocksIn(tree: Tree, {from, to}: Range): Tree {
  const found: Piece[] = []
  collectBlocks(tree, 0, {from: blockBefore(tree, 0, from)?.from ?? from, to: to + 1}, found)
  return new Tree(
    tree.type,
    found.map(piece => piece.tree),
    found.map(piece => piece.from),
    tree.length,
  )
}
