/** The network region whose servers the application asks. */
import {event, request} from "../channel"

/** "github" is the global region. */
export type ServiceRegion = "china" | "github"

export const getRegion = request<[], ServiceRegion>("region/get")
/** Answers the region in force afterwards; refused while requests to the servers run. */
export const setRegion = request<[region: string], ServiceRegion>("region/set")
export const regionChanged = event<[region: ServiceRegion]>("region/changed")
