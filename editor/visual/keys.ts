import {thisSystem} from "../../packages/core"

// What shortcuts are matched against.

/** Whether "Mod" in a binding means the Cmd key. */
export const isMacPlatform = thisSystem === "mac"

/** The characters of keys whose code doesn't name them, whatever the keyboard layout makes of the key. */
export const PHYSICAL_KEY_CHARACTERS: Readonly<Record<string, string>> = {
  BracketLeft: "[",
  BracketRight: "]",
  Backslash: "\\",
  Slash: "/",
  Minus: "-",
  Equal: "=",
  Semicolon: ";",
  Quote: "'",
  Comma: ",",
  Period: ".",
  Backquote: "`",
  Space: " ",
}

/** Other names that bindings may use for a key. */
export const KEY_NAME_ALIASES: Readonly<Record<string, string>> = {
  esc: "escape",
  del: "delete",
  space: " ",
  spacebar: " ",
}
