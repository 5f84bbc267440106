/** What to show of anything that was thrown. */
export const errorText = (error: unknown) => (error instanceof Error ? error.message : String(error))
