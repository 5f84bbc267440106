export {insertPluginFile} from "./references/insert-plugin"
export {insertFileReference} from "./references/insert-reference"
export {emptyLinePlaceholder} from "./slash/placeholder"
export {slashCommandPlugin} from "./slash/slash-command"
