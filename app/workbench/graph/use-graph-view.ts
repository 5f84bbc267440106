import {useElementSize, useEventListener} from "@vueuse/core"
import {computed, type Ref, reactive, ref, watch} from "vue"
import type {Point} from "./layout-link-graph"

const MOST_ZOOM = 3
const LEAST_ZOOM = 0.35
/** A file with its neighbours needs this width, or the edges press them together. */
const LEAST_WIDTH = 640
/** Space around the whole graph, for the titles at its edges. */
const MARGIN = 34
/** Pixels that a pressed node may move and still be clicked. */
const CLICK_PLAY = 3

interface ViewActions {
  nodeAt(point: Point): string | undefined
  select(path: string): void
  hover(path: string | undefined): void
  /** To a place in the graph. */
  move(path: string, to: Point): void
  open(path: string): void
}

function extentOf(numbers: number[]) {
  let least = Number.POSITIVE_INFINITY
  let most = Number.NEGATIVE_INFINITY
  for (const number of numbers) {
    least = Math.min(least, number)
    most = Math.max(most, number)
  }
  return {least, most}
}

/**
 * What part of the graph shows, and the pointer that moves it. The graph has room for its files, and shows as a whole
 * until the user turns to a part of it.
 */
export function useGraphView(
  viewport: Ref<HTMLElement | null>,
  places: Ref<ReadonlyMap<string, Point>>,
  nodeCount: () => number,
  actions: ViewActions,
) {
  const size = useElementSize(viewport)
  const width = computed(() => Math.max(180, size.width.value || 320))
  const height = computed(() => Math.max(220, size.height.value || 520))
  /** Where the files are laid out, in the proportions of the panel. */
  const area = computed(() => {
    const spread = Math.max(LEAST_WIDTH, 100 * Math.sqrt(nodeCount()), width.value) / width.value
    return {width: width.value * spread, height: height.value * spread}
  })
  const view = reactive({x: 0, y: 0, zoom: 1})
  const isWhole = ref(true)
  let wholeZoom = 1

  function showAll() {
    const points = [...places.value.values()]
    if (!points.length) return
    const x = extentOf(points.map(point => point.x))
    const y = extentOf(points.map(point => point.y))
    // The narrowest panel shows less than the graph asks for.
    const seen = size.width.value || width.value
    wholeZoom = Math.min(
      1,
      (seen - 2 * MARGIN) / (x.most - x.least || 1),
      (height.value - 2 * MARGIN) / (y.most - y.least || 1),
    )
    Object.assign(view, {
      x: (seen - (x.least + x.most) * wholeZoom) / 2,
      y: (height.value - (y.least + y.most) * wholeZoom) / 2,
      zoom: wholeZoom,
    })
  }
  watch([size.width, height, places], () => isWhole.value && showAll())

  const pointIn = ({clientX, clientY}: MouseEvent): Point => {
    const {left, top} = viewport.value!.getBoundingClientRect()
    return {x: clientX - left, y: clientY - top}
  }
  const toGraph = ({x, y}: Point): Point => ({x: (x - view.x) / view.zoom, y: (y - view.y) / view.zoom})

  function wheel(event: WheelEvent) {
    event.preventDefault()
    const at = pointIn(event)
    const least = Math.min(LEAST_ZOOM, wholeZoom)
    const zoom = Math.min(Math.max(view.zoom * Math.exp(-0.0012 * event.deltaY), least), MOST_ZOOM)
    const change = zoom / view.zoom
    isWhole.value = false
    Object.assign(view, {x: at.x - (at.x - view.x) * change, y: at.y - (at.y - view.y) * change, zoom})
  }

  let drag: {pointer: number; start: Point; last: Point; path?: string; hasMoved: boolean} | undefined

  function press(event: PointerEvent) {
    if (event.button !== 0) return
    const at = pointIn(event)
    const path = actions.nodeAt(at)
    if (path) {
      isWhole.value = false
      actions.select(path)
    }
    drag = {pointer: event.pointerId, start: at, last: at, path, hasMoved: false}
  }

  function move(event: PointerEvent) {
    if (!drag || event.pointerId !== drag.pointer) {
      if (event.target instanceof Node && viewport.value?.contains(event.target))
        actions.hover(actions.nodeAt(pointIn(event)))
      return
    }
    const at = pointIn(event)
    drag.hasMoved ||= Math.hypot(at.x - drag.start.x, at.y - drag.start.y) >= CLICK_PLAY
    if (drag.path) {
      if (drag.hasMoved) actions.move(drag.path, toGraph(at))
    } else {
      isWhole.value = false
      view.x += at.x - drag.last.x
      view.y += at.y - drag.last.y
    }
    drag.last = at
  }

  function release(event: PointerEvent) {
    if (!drag || event.pointerId !== drag.pointer) return
    const {path, hasMoved} = drag
    drag = undefined
    if (path && !hasMoved && event.type === "pointerup") actions.open(path)
  }

  useEventListener(viewport, "wheel", wheel, {passive: false})
  useEventListener(viewport, "pointerdown", press)
  useEventListener(viewport, "pointerleave", () => actions.hover(undefined))
  useEventListener("pointermove", move)
  useEventListener(["pointerup", "pointercancel"], release)

  return {width, height, area, view}
}
