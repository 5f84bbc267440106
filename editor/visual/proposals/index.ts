export {type CardContent, proposalCards} from "./cards"
export {pageCard} from "./page-cards"
export type {ReviewHost} from "./review-card"
export {type ReviewedEditor, Reviews} from "./reviews"
