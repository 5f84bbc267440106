import {join} from "node:path"
import * as region from "../../packages/core/channels/region"
import type {Host} from "../host"
import {StateFile} from "../state-file"
import {RegionStore} from "./region-store"

export {type RegionHook, RegionStore} from "./region-store"

/** Opens the region that is kept in the user data folder. */
export function createRegionStore({
  ipc,
  shell,
  mayDetect,
}: Pick<Host, "ipc" | "shell"> & {mayDetect(): Promise<boolean>}) {
  return new RegionStore({
    file: new StateFile(join(shell.app.folders.userData, "appConfig", "network-source.json")),
    mayDetect,
    announce: current => ipc.broadcast(region.regionChanged, current),
  })
}

/** Lets windows read and switch the region. */
export function registerRegionIpc({ipc, networkRegion}: Pick<Host, "ipc" | "networkRegion">) {
  ipc.handle(region.getRegion, () => networkRegion.getRegion())
  ipc.handle(region.setRegion, (_, value) => networkRegion.setRegion(value))
}
