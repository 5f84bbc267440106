export const missingBrowser: string
export function findBrowser(): string | undefined
