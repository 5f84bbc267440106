// What makes a block of code a small code editor.
export {codeBlockKeymap} from "./block-keymap"
export {codePopover} from "./code-popover"
export {nestedCodeLanguages} from "./nested-languages"
