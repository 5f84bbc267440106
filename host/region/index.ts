import {readFileSync} from "node:fs"
import {join} from "node:path"
import {replaceServiceConfig} from "../../config/folivant-services"
import * as region from "../../packages/core/channels/region"
import type {Host} from "../host"
import {StateFile} from "../state-file"
import {RegionStore} from "./region-store"

export {type RegionHook, RegionStore} from "./region-store"

/** In a development run, FOLIVANT_SERVICES names a JSON file with other addresses of the online services. */
function useDevelopmentServices(isPackaged: boolean) {
  const {FOLIVANT_SERVICES} = process.env
  if (FOLIVANT_SERVICES && !isPackaged)
    replaceServiceConfig(JSON.parse(readFileSync(FOLIVANT_SERVICES, "utf8")))
}

/** Opens the region that is kept in the user data folder. */
export function createRegionStore({
  ipc,
  shell,
  mayDetect,
}: Pick<Host, "ipc" | "shell"> & {mayDetect(): Promise<boolean>}) {
  useDevelopmentServices(shell.app.isPackaged)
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
