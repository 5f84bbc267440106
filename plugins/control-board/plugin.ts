/*
 * Hands the host one board view for runtime and sidebar, beside the background.
 */
import BoardView from "./BoardView.vue"

export {default as background} from "./BoardBackground.vue"
export {BoardView as runtime, BoardView as sidebar}
