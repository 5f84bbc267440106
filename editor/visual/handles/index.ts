export {isMadeOfMarkdown} from "./actions"
export {blockHandles} from "./block-handles"
