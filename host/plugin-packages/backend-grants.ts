import {randomUUID} from "node:crypto"
import {join} from "node:path"
import {createTurns, isRecord, unlessMissing} from "../../packages/core"
import {readWhole} from "../read-file"
import {replaceFile} from "../replace-file"

/** The builds of plugins whose backends may run, kept in the user data folder. A permission is never taken back. */
export class BackendGrants {
  private readonly path: string
  private readonly inTurn = createTurns()

  constructor(userData: string) {
    this.path = join(userData, "plugin-backend-grants.json")
  }

  async has(pluginId: string, buildHash: string): Promise<boolean> {
    return (await this.read())[`${pluginId}:${buildHash}`] === true
  }

  /** Changes follow one another: of two at once, none is lost. */
  add(pluginId: string, buildHash: string): Promise<void> {
    return this.inTurn(async () => {
      if (await this.has(pluginId, buildHash)) return
      const text = JSON.stringify({...(await this.read()), [`${pluginId}:${buildHash}`]: true})
      await replaceFile(this.path, `${this.path}.${randomUUID()}.tmp`, file => file.writeFile(text), {
        mode: 0o600,
      })
    })
  }

  private async read(): Promise<Record<string, unknown>> {
    const content = await readWhole(this.path).catch(unlessMissing)
    const grants: unknown = content ? JSON.parse(content.toString()) : {}
    return isRecord(grants) ? grants : {}
  }
}
