interface Point {
  x: number
  y: number
}

/** Milliseconds without a move after which the pointer means what it rests on. */
const REST = 300
/** Pixels by which nobody's hand is surer. */
const TOLERANCE = 8

/** Whether a place lies between an earlier one and the side of a list that faces that. */
function isBetween({x, y}: Point, from: Point, {left, right, top, bottom}: DOMRect) {
  const part = (x - from.x) / ((from.x < left ? left : right) - from.x)
  const edge = (corner: number) => from.y + part * (corner - from.y)
  return part >= 0 && part <= 1 && y >= edge(top) - TOLERANCE && y <= edge(bottom) + TOLERANCE
}

/** Tells what the pointer means from what it only crosses on its way into a list that is open beside the menu. */
export class PointerAim {
  /** Where the pointer was when it last meant something. */
  private from?: Point
  private timer?: ReturnType<typeof setTimeout>

  /**
   * To be called with each move over the menu.
   * @param list the open one
   * @param act does what the place of the pointer means
   */
  move({clientX: x, clientY: y}: PointerEvent, list: Element | undefined, act: () => void) {
    this.stop()
    const mean = () => {
      this.from = {x, y}
      act()
    }
    if (list && this.from && isBetween({x, y}, this.from, list.getBoundingClientRect()))
      this.timer = setTimeout(mean, REST)
    else mean()
  }

  stop() {
    clearTimeout(this.timer)
  }
}
