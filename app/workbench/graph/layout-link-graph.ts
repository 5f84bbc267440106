/*
 * Computes positions by simulated forces. Nodes start on a spiral around the centre; each round
 * then adds up the pull to the centre, the push between nodes and the springs of the links, and
 * moves all points at once. Nothing is random, so equal input gives equal output.
 */
import {type GraphForce, normalizeGraphForces} from "../../stores/settings/graph-forces"

export interface Point {
  x: number
  y: number
}

const GOLDEN_ANGLE = 2.399963229728653
/** Space that stays free at the edges. */
const MARGIN = 18
/** The springs of so many links hold a file still; with more they would throw it about, farther every round. */
export const MANY_LINKS = 33

/**
 * Places linked files beside each other and keeps the others apart. The same input gives the same picture.
 * @param edges pairs of indices into the nodes
 */
export function layoutLinkGraph(
  count: number,
  edges: readonly (readonly [source: number, target: number])[],
  width: number,
  height: number,
  wanted: Partial<Record<GraphForce, number>>,
): Point[] {
  const {center, repulsion, attraction, linkLength} = normalizeGraphForces(wanted)
  const cx = Math.max(36, width) / 2
  const cy = Math.max(36, height) / 2
  const seedRadius = Math.max(12, 0.76 * Math.min(cx, cy))
  const points = Array.from({length: count}, (_, index) => {
    // The root spreads the nodes evenly over the disc: of 100, the first stands at a tenth of the
    // radius, the 25th at half.
    const distance = seedRadius * Math.sqrt((index + 1) / count)
    const angle = index * GOLDEN_ANGLE
    return {x: cx + distance * Math.cos(angle), y: cy + distance * Math.sin(angle)}
  })
  const rounds = count > 500 ? 28 : count > 250 ? 48 : 90
  // Up to 350 nodes each is compared with all others, beyond that with 48. The sums below are
  // scaled by (count - 1) / samples to make up for it.
  const samples = count <= 350 ? count - 1 : Math.min(48, count - 1)
  const moveX = new Float64Array(count)
  const moveY = new Float64Array(count)
  const degrees = new Uint32Array(count)
  for (const at of edges.flat()) degrees[at]!++
  // A node with 66 links takes half of each spring's move. Without links the division gives
  // Infinity, and the minimum 1.
  const hold = Array.from(degrees, degree => Math.min(1, MANY_LINKS / degree))

  for (let round = 0; round < rounds; round++) {
    const step = 1 - (0.8 * round) / rounds
    for (const [at, {x, y}] of points.entries()) {
      let dx = (cx - x) * center * 0.01
      let dy = (cy - y) * center * 0.01
      for (let sample = 0; repulsion && sample < samples; sample++) {
        // The offset runs from 1 to count - 1, so a node never meets itself.
        const other = points[(at + 1 + Math.floor((sample * (count - 1)) / samples)) % count]!
        const awayX = x - other.x
        const awayY = y - other.y
        // The 12 keeps the divisor above zero when two nodes coincide.
        const strength = Math.min(1.2, (repulsion * 2.8) / (awayX * awayX + awayY * awayY + 12))
        dx += (awayX * strength * (count - 1)) / samples
        dy += (awayY * strength * (count - 1)) / samples
      }
      // Kept aside until the round ends, so that every force is computed from the same positions.
      moveX[at] = dx
      moveY[at] = dy
    }
    for (const [source, target] of edges) {
      const dx = points[target]!.x - points[source]!.x
      const dy = points[target]!.y - points[source]!.y
      const distance = Math.hypot(dx, dy) || 1
      // Negative for a link shorter than linkLength, which pushes its ends apart.
      const pull = ((distance - linkLength) / distance) * attraction * 0.06
      moveX[source]! += dx * pull * hold[source]!
      moveY[source]! += dy * pull * hold[source]!
      moveX[target]! -= dx * pull * hold[target]!
      moveY[target]! -= dy * pull * hold[target]!
    }
    for (const [at, point] of points.entries()) {
      // 2 * cx is at least 36, twice the margin, so the lower bound never exceeds the upper.
      point.x = Math.min(Math.max(point.x + moveX[at]! * step, MARGIN), 2 * cx - MARGIN)
      point.y = Math.min(Math.max(point.y + moveY[at]! * step, MARGIN), 2 * cy - MARGIN)
    }
  }
  return points
}
