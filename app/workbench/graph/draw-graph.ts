import {MANY_LINKS, type Point} from "./layout-link-graph"

export interface DrawnNode extends Point {
  title: string
  /** Number of its links that are drawn. */
  degree: number
  /** Has its title whatever stands beside it. */
  isNamed: boolean
  isSelected: boolean
  /** Shown for a neighbour's sake only. */
  isMuted: boolean
  /** Not a note. */
  isAttachment: boolean
}

export interface GraphDrawing {
  nodes: DrawnNode[]
  /** Indices into the nodes. */
  edges: (readonly [source: number, target: number])[]
  /** From the graph's coordinates to those of the picture. */
  view: Point & {zoom: number}
  width: number
  height: number
  /** Pixels of the screen in one of the picture. */
  ratio: number
  colours: Record<"node" | "attachment" | "selected" | "edge" | "activeEdge" | "title" | "ground", string>
  font: string
}

export const nodeRadius = (degree: number) => Math.min(11, 4.5 + 1.6 * Math.sqrt(degree))

/** However small the picture, a file is a dot that can be seen and hit. */
const LEAST_RADIUS = 2
/** At this size, or with so few files, all titles have a chance; otherwise only those of much linked files. */
const ROOMY_ZOOM = 1.2
const FEW_NODES = 40
const TITLE_LENGTH = 18
const ARROW = 6

type Context = OffscreenCanvasRenderingContext2D | CanvasRenderingContext2D

const shorten = (title: string) =>
  title.length > TITLE_LENGTH ? `${title.slice(0, TITLE_LENGTH - 1)}…` : title

/** Keeps titles from covering each other. */
function createRoom() {
  const taken: {left: number; right: number; top: number; bottom: number}[] = []
  return (x: number, y: number, width: number, height: number) => {
    const box = {left: x - width / 2, right: x + width / 2, top: y - height, bottom: y}
    const isFree = taken.every(
      other =>
        box.right < other.left || box.left > other.right || box.bottom < other.top || box.top > other.bottom,
    )
    if (isFree) taken.push(box)
    return isFree
  }
}

/** Draws the files as dots, and their links as arrows between them. */
export function drawGraph(
  context: Context,
  {nodes, edges, view, width, height, ratio, colours, font}: GraphDrawing,
) {
  context.setTransform(ratio, 0, 0, ratio, 0, 0)
  context.clearRect(0, 0, width, height)
  const spots = nodes.map(({x, y, degree}) => ({
    x: view.x + x * view.zoom,
    y: view.y + y * view.zoom,
    radius: Math.max(LEAST_RADIUS, nodeRadius(degree) * view.zoom),
  }))
  const isSeen = ({x, y}: Point) => x > -40 && y > -40 && x < width + 40 && y < height + 40

  function drawEdges(chosen: GraphDrawing["edges"], colour: string, opacity: number) {
    const lines = new Path2D()
    const heads = new Path2D()
    const hasHeads = view.zoom > 0.3
    for (const [source, target] of chosen) {
      const from = spots[source]!
      const to = spots[target]!
      if (!isSeen(from) && !isSeen(to)) continue
      const length = Math.hypot(to.x - from.x, to.y - from.y) || 1
      const dx = (to.x - from.x) / length
      const dy = (to.y - from.y) / length
      const end = {x: to.x - dx * (to.radius + 2), y: to.y - dy * (to.radius + 2)}
      lines.moveTo(from.x + dx * from.radius, from.y + dy * from.radius)
      lines.lineTo(end.x, end.y)
      if (!hasHeads) continue
      const back = {x: end.x - dx * ARROW, y: end.y - dy * ARROW}
      heads.moveTo(end.x, end.y)
      heads.lineTo(back.x - (dy * ARROW) / 2, back.y + (dx * ARROW) / 2)
      heads.lineTo(back.x + (dy * ARROW) / 2, back.y - (dx * ARROW) / 2)
    }
    context.globalAlpha = opacity
    context.strokeStyle = context.fillStyle = colour
    // Where thousands of links cross, thin ones still let the files be seen.
    context.lineWidth = Math.min(1, Math.max(0.3, view.zoom))
    context.stroke(lines)
    context.fill(heads)
  }

  const isActive = ([source, target]: readonly [number, number]) =>
    nodes[source]!.isSelected || nodes[target]!.isSelected
  const isMuted = ([source, target]: readonly [number, number]) =>
    nodes[source]!.isMuted || nodes[target]!.isMuted
  /** Where many lines meet, fainter ones still let the files be seen. */
  const isFaint = ([source, target]: readonly [number, number]) =>
    isMuted([source, target]) || Math.max(nodes[source]!.degree, nodes[target]!.degree) > MANY_LINKS
  const quiet = edges.filter(edge => !isActive(edge))
  drawEdges(quiet.filter(isFaint), colours.edge, 0.4)
  drawEdges(
    quiet.filter(edge => !isFaint(edge)),
    colours.edge,
    1,
  )
  drawEdges(edges.filter(isActive), colours.activeEdge, 1)

  for (const [at, {isSelected, isMuted, isAttachment}] of nodes.entries()) {
    const spot = spots[at]!
    if (!isSeen(spot)) continue
    context.globalAlpha = isMuted ? 0.35 : 1
    context.fillStyle = isSelected ? colours.selected : isAttachment ? colours.attachment : colours.node
    context.beginPath()
    context.arc(spot.x, spot.y, spot.radius, 0, 2 * Math.PI)
    context.fill()
  }

  // The most linked files are named first; the others as far as there is room.
  const hasRoom = createRoom()
  const isRoomy = view.zoom >= ROOMY_ZOOM || nodes.length <= FEW_NODES
  const order = [...nodes.keys()]
    .filter(at => isSeen(spots[at]!))
    .filter(at => isRoomy || nodes[at]!.isNamed || nodes[at]!.degree >= 3)
    .sort(
      (a, b) => Number(nodes[b]!.isNamed) - Number(nodes[a]!.isNamed) || nodes[b]!.degree - nodes[a]!.degree,
    )
  context.font = font
  context.textAlign = "center"
  context.lineJoin = "round"
  context.lineWidth = 3
  for (const at of order) {
    const {title, isMuted} = nodes[at]!
    const {x, y, radius} = spots[at]!
    const text = shorten(title)
    const baseline = y + radius + 11
    if (!hasRoom(x, baseline, context.measureText(text).width + 4, 12)) continue
    context.globalAlpha = isMuted ? 0.5 : 1
    context.strokeStyle = colours.ground
    context.strokeText(text, x, baseline)
    context.fillStyle = colours.title
    context.fillText(text, x, baseline)
  }
  context.globalAlpha = 1
}
