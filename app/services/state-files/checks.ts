/**
 * Makes an allowed value of anything that stands in a state file: other programs, older versions and broken disks
 * write them, too. What it can't use gives way to the value that counts so far.
 */
export type Check<Value> = (stored: unknown, current: Value) => Value

export const isNumber = (value: unknown): value is number => Number.isFinite(value)

export const flag: Check<boolean> = (stored, current) => (typeof stored === "boolean" ? stored : current)

export const text: Check<string> = (stored, current) => (typeof stored === "string" ? stored : current)

/** The texts of a list; its other entries are left out. */
export const textList: Check<string[]> = (stored, current) =>
  Array.isArray(stored) ? stored.filter(entry => typeof entry === "string") : current
