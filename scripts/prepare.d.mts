export function fail(line: string): never
export function findBrowser(): string | undefined
export function prepare(parts?: import("./build.mjs").Part[]): Promise<void>
