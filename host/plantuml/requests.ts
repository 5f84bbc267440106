import {validatePlantUml} from "../../editor/markdown/plantuml"
import * as plantuml from "../../packages/core/channels/plantuml"
import type {Ipc} from "../ipc"

export function registerPlantumlIpc({ipc}: {ipc: Ipc}) {
  ipc.serve(plantuml, {validatePlantUml: (_, source, serverUrl) => validatePlantUml(source, serverUrl)})
}
