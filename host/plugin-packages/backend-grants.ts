import {randomUUID} from "node:crypto"
import {rename} from "node:fs/promises"
import {join} from "node:path"
import {createTurns, isRecord, unlessMissing} from "../../packages/core"
import {logErrorEvent} from "../logging"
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
    try {
      const grants: unknown = content ? JSON.parse(content.toString()) : {}
      return isRecord(grants) ? grants : {}
    } catch (error) {
      // Set aside, and begun anew: who needs a permission gets it or asks for it again.
      logErrorEvent("plugins.grants.damaged", error)
      await rename(this.path, `${this.path}.damaged-${Date.now()}`).catch(unlessMissing)
      return {}
    }
  }
}
