/**
 * Puts a backslash before characters with a meaning in expressions: "a.b" becomes "a\.b", while
 * "-" stays.
 */
export const escapeRegex = (text: string) => text.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&")
