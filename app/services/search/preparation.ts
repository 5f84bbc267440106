type Hook = () => unknown

const hooks = new Set<Hook>()

/** Adds a step that runs before every text search, such as handing pending edits to the host. */
export function registerSearchPreparation(hook: Hook): () => void {
  hooks.add(hook)
  return () => {
    hooks.delete(hook)
  }
}

export async function prepareTextSearch() {
  for (const hook of [...hooks]) await hook()
}
