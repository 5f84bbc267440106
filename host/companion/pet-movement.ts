import {join} from "node:path"
import {createTurns, isMissing, isRecord} from "../../packages/core"
import type {DragPhase, Edges} from "../../packages/core/channels/companion"
import type {Rectangle, Shell, ShellWindow} from "../../shell"
import {logEvent} from "../logging"
import {StateFile} from "../state-file"
import type {PetPanel} from "./panel"
import {
  agendaSide,
  defaultPlace,
  type Point,
  panelBoundsBesidePet,
  petBounds,
  petSize,
  petWindowBounds,
  pullInside,
  type Side,
  stretchPanel,
} from "./pet-place"

const SAVE_AFTER = 200

/** Where the pet is, and how the user carries it and its panel. Each follows the other. */
export class PetMovement {
  /** On which side of the pet its list of tasks shows, if it does. */
  side?: Side
  private place: Point = {x: 0, y: 0}
  private drag?: {offset: Point; start: Point; move?: Promise<void>}
  private panelDrag?: {offset: Point; edges: Edges; from: Rectangle}
  private saving?: NodeJS.Timeout
  private readonly file: StateFile
  /** A move starts from where the one before has ended, which isn't known at once. */
  private readonly inTurn = createTurns()

  constructor(
    private readonly shell: Pick<Shell, "app" | "desktop">,
    private readonly panel: PetPanel,
    private readonly window: () => ShellWindow | undefined,
  ) {
    this.file = new StateFile(
      join(shell.app.folders.userData, "appConfig", "desktop-companion-position.json"),
    )
  }

  /** The bounds in which the pet's window opens: where it was last, or in a corner beside the client. */
  async start(client: ShellWindow): Promise<Rectangle> {
    const saved = await this.readPlace()
    this.place = saved
      ? pullInside(saved, await this.workArea(saved))
      : defaultPlace((await this.shell.desktop.displayMatching(client.bounds)).workArea)
    return petWindowBounds(this.place)
  }

  /** The pet is gone. */
  end() {
    this.drag = this.side = undefined
  }

  private async workArea(point: Point): Promise<Rectangle> {
    return (await this.shell.desktop.displayMatching(petBounds(point))).workArea
  }

  private async readPlace(): Promise<Point | undefined> {
    try {
      const value = await this.file.read()
      if (isRecord(value) && Number.isSafeInteger(value.x) && Number.isSafeInteger(value.y))
        return {x: value.x as number, y: value.y as number}
    } catch (error) {
      if (!isMissing(error) && !(error instanceof SyntaxError))
        logEvent("warn", "Could not read desktop companion position")
    }
  }

  private savePlace() {
    this.file.write(this.place).catch(() => logEvent("warn", "Could not save desktop companion position"))
  }

  private moveTo(place: Point) {
    this.place = place
    this.window()?.setBounds(petWindowBounds(place, this.side))
  }

  /** Where a panel of a size belongs. */
  async besidePet(size: {width: number; height: number}) {
    return panelBoundsBesidePet(this.place, await this.workArea(this.place), size)
  }

  /** Makes room for the list of tasks, or takes it back. The window follows when it is settled. */
  async turn(hasAgenda: boolean): Promise<Side | undefined> {
    this.side = hasAgenda ? agendaSide(this.place, await this.workArea(this.place)) : undefined
    return this.side
  }

  async settle() {
    this.moveTo(this.place)
    await this.panel.placeAgain()
  }

  /** The pet stays on the screen. */
  async pullBack() {
    if (!this.window() || this.drag) return
    this.moveTo(pullInside(this.place, await this.workArea(this.place)))
    await this.panel.placeAgain()
  }

  async dragPet(phase: DragPhase, x = 0, y = 0) {
    const {width} = this.window()!.bounds
    const isOnPet = x >= 0 && y >= 0 && x <= width && y <= petSize.height
    if (phase === "start" && isOnPet) {
      const inside = this.side === "left" ? x - (width - petSize.width) : x
      this.drag = {offset: {x: inside, y}, start: this.place}
    } else if (phase === "move" && this.drag) {
      this.drag.move = this.followPointer(this.drag.offset)
      await this.drag.move
    } else if (phase === "stop" && this.drag) {
      const {start, move} = this.drag
      this.drag = undefined
      // The last move may still wait for the pointer's position: the pet is pulled back from where it ends.
      await move
      if (this.place.x === start.x && this.place.y === start.y) return
      await this.pullBack()
      this.savePlace()
    }
  }

  private async followPointer(offset: Point) {
    const pointer = await this.shell.desktop.pointerPosition()
    const next = {x: Math.round(pointer.x - offset.x), y: Math.round(pointer.y - offset.y)}
    if (next.x === this.place.x && next.y === this.place.y) return
    this.moveTo(next)
    await this.panel.placeAgain()
  }

  async dragPanel(owner: ShellWindow, phase: DragPhase, x = 0, y = 0, edges: Edges = {x: 0, y: 0}) {
    const panel = this.panel.current
    if (!panel) return
    const {width, height} = panel.bounds
    if (phase === "start" && x >= 0 && y >= 0 && x <= width && y <= height)
      this.panelDrag = {offset: {x, y}, edges, from: panel.bounds}
    else if (phase === "stop") this.panelDrag = undefined
    else if (phase === "move" && this.panelDrag && !owner.isDestroyed) {
      const {offset, edges, from} = this.panelDrag
      const pointer = await this.shell.desktop.pointerPosition()
      const {bounds} = panel
      const next = {x: Math.round(pointer.x - offset.x), y: Math.round(pointer.y - offset.y)}
      if (edges.x || edges.y)
        return this.panel.moveTo(stretchPanel(from, edges, {x: next.x - from.x, y: next.y - from.y}))
      const by = {x: next.x - bounds.x, y: next.y - bounds.y}
      if (!by.x && !by.y) return
      this.panel.moveTo({...bounds, ...next})
      await this.followPanel(by)
    }
  }

  /** The pet goes where its panel goes. */
  followPanel(by: Point): Promise<void> {
    return this.inTurn(async () => {
      if (!this.window()) return
      const moved = {x: this.place.x + by.x, y: this.place.y + by.y}
      this.moveTo(pullInside(moved, await this.workArea(moved)))
      clearTimeout(this.saving)
      this.saving = setTimeout(() => this.savePlace(), SAVE_AFTER)
    })
  }
}
