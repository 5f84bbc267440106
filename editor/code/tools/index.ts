// What makes a block of code a small code editor.
export {codePopover} from "./code-popover"
export {nestedCodeLanguages} from "./nested-languages"
