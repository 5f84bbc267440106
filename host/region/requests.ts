/*
 * Passes both calls from the windows on to the region store, which checks a new value before it
 * switches.
 */
import * as region from "../../packages/core/channels/region"
import type {Ipc} from "../ipc"
import type {RegionStore} from "./region-store"

/** Lets windows read and switch the region. */
export function registerRegionIpc({ipc, networkRegion}: {ipc: Ipc; networkRegion: RegionStore}) {
  ipc.serve(region, {
    getRegion: () => networkRegion.getRegion(),
    setRegion: (_, value) => networkRegion.setRegion(value),
  })
}
