/** An error that callers tell apart by its code, as they do the system's own. */
export const codedError = (code: string, message: string) => Object.assign(new Error(message), {code})

export const errorCode = (error: unknown) => (error as {code?: unknown} | undefined)?.code

export const errorMessage = (error: unknown) => (error instanceof Error ? error.message : String(error))
