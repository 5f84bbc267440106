/**
 * Registries live on the page's global object, so that a plugin with its own copy of this module meets the
 * same ones as the workbench.
 */
export function sharedSlot<Value extends object>(name: string, create: () => Value): Value {
  const page = globalThis as Record<symbol, unknown>
  const key = Symbol.for(`@qzlo/plugin-core/${name}`)
  page[key] ??= create()
  return page[key] as Value
}

/** A place for one provider at a time. */
export interface ProviderRegistry<Provider> {
  /** Replaces the provider. The returned function removes it, unless another one has taken its place. */
  register(provider: Provider): () => void
  get(): Provider | undefined
}

export function providerRegistry<Provider>(name: string): ProviderRegistry<Provider> {
  const slot = sharedSlot<{provider?: Provider}>(name, () => ({}))
  return {
    register(provider) {
      slot.provider = provider
      return () => {
        if (slot.provider === provider) slot.provider = undefined
      }
    },
    get: () => slot.provider,
  }
}

/** Asks the provider, which itself may have nothing at the moment. */
export function provided<Value>(
  registry: ProviderRegistry<() => Value | null | undefined>,
  failure: string,
): Value {
  const value = registry.get()?.()
  if (value === null || value === undefined) throw new Error(failure)
  return value
}
