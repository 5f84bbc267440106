/**
 * Gives TypeScript callers the type of the check: a string is the reason for a refusal, undefined
 * means that the body is accepted.
 */
export function refusalOf(body: object): string | undefined
