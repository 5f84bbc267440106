/**
 * Types the packing functions of `pack-plugin.mjs` for callers in TypeScript.
 */
export function packPlugin(source: string, outDir: string): Promise<Record<string, unknown>>
export function writeChecksums(folder: string): void
export function zipPackage(folder: string): Promise<Uint8Array>
