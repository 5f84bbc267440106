export {MarkdownBlockIndex} from "./block-index"
export {computeMarkdownIndex} from "./compute"
export type {IndexedBlock, IndexedBlockType, MarkdownIndex} from "./records"
