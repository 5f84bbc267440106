/** The text of a failure; thrown values that are no errors give themselves as text. */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))

export const toError = (error: unknown): Error => (error instanceof Error ? error : new Error(String(error)))
