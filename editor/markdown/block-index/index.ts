export {MarkdownBlockIndex} from "./block-index"
export {computeMarkdownIndex} from "./compute"
export type {MarkdownIndex} from "./records"
