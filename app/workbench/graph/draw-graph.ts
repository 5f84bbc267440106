import {beginningOf} from "../../../packages/core"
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
  title.length > TITLE_LENGTH ? `${beginningOf(title, TITLE_LENGTH - 1)}…` : title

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

/** Where a node stands in the picture. */
interface Spot extends Point {
  radius: number
  /** In the picture, or so close to its edge that something of it can be seen. */
  isSeen: boolean
}

const spotsOf = ({nodes, view, width, height}: GraphDrawing) =>
  nodes.map((node): Spot => {
    const x = view.x + node.x * view.zoom
    const y = view.y + node.y * view.zoom
    return {
      x,
      y,
      radius: Math.max(LEAST_RADIUS, nodeRadius(node.degree) * view.zoom),
      isSeen: x > -40 && y > -40 && x < width + 40 && y < height + 40,
    }
  })

/** Draws the files as dots, and their links as arrows between them. */
export function drawGraph(context: Context, drawing: GraphDrawing) {
  const {width, height, ratio} = drawing
  context.setTransform(ratio, 0, 0, ratio, 0, 0)
  context.clearRect(0, 0, width, height)
  const spots = spotsOf(drawing)
  drawLinks(context, drawing, spots)
  drawDots(context, drawing, spots)
  drawTitles(context, drawing, spots)
  context.globalAlpha = 1
}

function drawLinks(context: Context, {nodes, edges, view, colours}: GraphDrawing, spots: Spot[]) {
  const groups = {
    faint: {arrows: createArrows(view.zoom), colour: colours.edge, opacity: 0.4},
    plain: {arrows: createArrows(view.zoom), colour: colours.edge, opacity: 1},
    active: {arrows: createArrows(view.zoom), colour: colours.activeEdge, opacity: 1},
  }
  for (const [source, target] of edges) {
    const ends = [nodes[source]!, nodes[target]!]
    /** Where many lines meet, fainter ones still let the files be seen. */
    const isFaint = ends.some(({isMuted, degree}) => isMuted || degree > MANY_LINKS)
    const look = ends.some(({isSelected}) => isSelected) ? "active" : isFaint ? "faint" : "plain"
    groups[look].arrows.add(spots[source]!, spots[target]!)
  }
  // Where thousands of links cross, thin ones still let the files be seen.
  context.lineWidth = Math.min(1, Math.max(0.3, view.zoom))
  for (const {arrows, colour, opacity} of Object.values(groups)) {
    context.globalAlpha = opacity
    context.strokeStyle = context.fillStyle = colour
    context.stroke(arrows.lines)
    context.fill(arrows.heads)
  }
}

/** Arrows that are drawn at once. Seen from afar they have no heads. */
function createArrows(zoom: number) {
  const lines = new Path2D()
  const heads = new Path2D()
  function add(from: Spot, to: Spot) {
    if (!from.isSeen && !to.isSeen) return
    const length = Math.hypot(to.x - from.x, to.y - from.y) || 1
    const dx = (to.x - from.x) / length
    const dy = (to.y - from.y) / length
    const end = {x: to.x - dx * (to.radius + 2), y: to.y - dy * (to.radius + 2)}
    lines.moveTo(from.x + dx * from.radius, from.y + dy * from.radius)
    lines.lineTo(end.x, end.y)
    if (zoom <= 0.3) return
    const back = {x: end.x - dx * ARROW, y: end.y - dy * ARROW}
    heads.moveTo(end.x, end.y)
    heads.lineTo(back.x - (dy * ARROW) / 2, back.y + (dx * ARROW) / 2)
    heads.lineTo(back.x + (dy * ARROW) / 2, back.y - (dx * ARROW) / 2)
  }
  return {lines, heads, add}
}

function drawDots(context: Context, {nodes, colours}: GraphDrawing, spots: Spot[]) {
  for (const [at, {isSelected, isMuted, isAttachment}] of nodes.entries()) {
    const {x, y, radius, isSeen} = spots[at]!
    if (!isSeen) continue
    context.globalAlpha = isMuted ? 0.35 : 1
    context.fillStyle = isSelected ? colours.selected : isAttachment ? colours.attachment : colours.node
    context.beginPath()
    context.arc(x, y, radius, 0, 2 * Math.PI)
    context.fill()
  }
}

/** The most linked files are named first; the others as far as there is room. */
function drawTitles(context: Context, {nodes, view, width, colours, font}: GraphDrawing, spots: Spot[]) {
  const hasRoom = createRoom()
  const isRoomy = view.zoom >= ROOMY_ZOOM || nodes.length <= FEW_NODES
  const order = [...nodes.keys()]
    .filter(at => spots[at]!.isSeen)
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
    const room = context.measureText(text).width + 4
    // At the edge of the picture, the whole title still shows.
    const middle = x < 0 || x > width ? x : Math.max(room / 2, Math.min(x, width - room / 2))
    if (!hasRoom(middle, baseline, room, 12)) continue
    context.globalAlpha = isMuted ? 0.5 : 1
    context.strokeStyle = colours.ground
    context.strokeText(text, middle, baseline)
    context.fillStyle = colours.title
    context.fillText(text, middle, baseline)
  }
}
