export function useOwnTemporaryFolder(): void
