import {mkdir} from "node:fs/promises"
import {dirname} from "node:path"
import {createTurns} from "../packages/core"
import {readWhole} from "./read-file"
import {replaceFile} from "./replace-file"

/** A small JSON file of the host's own. It holds an old value or the new one, never a part of either. */
export class StateFile {
  private readonly inTurn = createTurns()

  /** @param mode who may use it, as for `replaceFile` */
  constructor(
    readonly path: string,
    private readonly mode?: number,
  ) {}

  /** Rejects when the file is missing (ENOENT) or damaged. */
  async read(): Promise<unknown> {
    return JSON.parse((await readWhole(this.path)).toString())
  }

  /** Writes follow one another in the order of the calls. */
  write(value: unknown): Promise<void> {
    const text = `${JSON.stringify(value, null, 2)}\n`
    return this.inTurn(() => this.replace(text))
  }

  private async replace(text: string) {
    await mkdir(dirname(this.path), {recursive: true})
    await replaceFile(this.path, `${this.path}.tmp`, file => file.writeFile(text), {mode: this.mode})
  }
}
