import {rename} from "node:fs/promises"
import {join} from "node:path"
import {createTurns, isMissing, isRecord, unlessMissing} from "../../packages/core"
import {logErrorEvent} from "../logging"
import {StateFile} from "../state-file"

/** The builds of plugins whose backends may run, kept in the user data folder. A permission is never taken back. */
export class BackendGrants {
  private readonly file: StateFile
  private readonly inTurn = createTurns()

  constructor(userData: string) {
    this.file = new StateFile(join(userData, "plugin-backend-grants.json"), 0o600)
  }

  async has(pluginId: string, buildHash: string): Promise<boolean> {
    return (await this.read())[`${pluginId}:${buildHash}`] === true
  }

  /** Changes follow one another: of two at once, none is lost. */
  add(pluginId: string, buildHash: string): Promise<void> {
    return this.inTurn(async () => {
      if (await this.has(pluginId, buildHash)) return
      await this.file.write({...(await this.read()), [`${pluginId}:${buildHash}`]: true})
    })
  }

  private async read(): Promise<Record<string, unknown>> {
    try {
      const grants = await this.file.read()
      return isRecord(grants) ? grants : {}
    } catch (error) {
      if (isMissing(error)) return {}
      if (!(error instanceof SyntaxError)) throw error
      // Set aside, and begun anew: who needs a permission gets it or asks for it again.
      logErrorEvent("plugins.grants.damaged", error)
      const {path} = this.file
      await rename(path, `${path}.damaged-${Date.now()}`).catch(unlessMissing)
      return {}
    }
  }
}
