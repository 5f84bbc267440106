/** The text of a failure; thrown values that are no errors give themselves as text. */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))

/** Runs a hook, then tells its outcome: nothing, or the text of its failure. */
export async function reportOutcome(hook: () => unknown, tell: (failure?: string) => Promise<unknown>) {
  let failure: string | undefined
  try {
    await hook()
  } catch (error) {
    failure = messageOf(error)
  }
  await tell(failure)
}

export const toError = (error: unknown): Error => (error instanceof Error ? error : new Error(String(error)))
