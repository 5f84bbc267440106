export {startShell} from "./start-shell"
export type * from "./types"
