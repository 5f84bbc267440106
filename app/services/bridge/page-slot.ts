/**
 * A value that every copy of a module loaded into one page shares: plugins may bring their own copy of a
 * module that the application has loaded too.
 */
export function pageSlot<Value>(key: string, create: () => Value): Value {
  const page = globalThis as Record<symbol, unknown>
  const symbol = Symbol.for(key)
  page[symbol] ??= create()
  return page[symbol] as Value
}
