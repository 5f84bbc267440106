import * as plantuml from "../../packages/core/channels/plantuml"
import type {Ipc} from "../ipc"

export function registerPlantumlIpc({ipc}: {ipc: Ipc}) {
  ipc.serve(plantuml, {
    async validatePlantUml(_, source, serverUrl) {
      const {validatePlantUml} = await import("../../editor/markdown/plantuml")
      return validatePlantUml(source, serverUrl)
    },
  })
}
