import * as plantuml from "../../../packages/core/channels/plantuml"
import {requester} from "../bridge"

export const plantumlApi = {validatePlantUml: requester(plantuml.validatePlantUml)}
