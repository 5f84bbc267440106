export {blockHandles} from "./block-handles"
