export {startShell} from "./startShell"
export type * from "./types"
