/**
 * Gives TypeScript callers the types of the plain JavaScript module.
 */
export const missingBrowser: string
export function findBrowser(): string | undefined
export function snapFolder(program: string): string | undefined
