/** Whether a key is one of an input method's. The browser gives all of them one code. */
export const isComposed = ({isComposing, keyCode}: KeyboardEvent) => isComposing || keyCode === 229

export const isModifier = ({key}: KeyboardEvent) =>
  ["Shift", "Control", "Alt", "AltGraph", "Meta", "CapsLock"].includes(key)

/** Whether a key changes a text, without a letter of its own. */
export const isEdit = ({key, ctrlKey, metaKey, altKey}: KeyboardEvent) =>
  !altKey && (ctrlKey || metaKey ? /^[zy]$/i.test(key) : ["Enter", "Backspace", "Delete"].includes(key))

export const isLetter = ({key, ctrlKey, metaKey, altKey}: KeyboardEvent) =>
  key.length === 1 && !ctrlKey && !metaKey && !altKey
