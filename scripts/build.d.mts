/*
 * Types `build.mjs` for TypeScript callers. Without an argument, `isAnyStale` and `buildStale`
 * cover the parts that ship, so `development` has to be named.
 */
import type {InlineConfig} from "vite"

export const root: string
export const outputFolder: string
export function nodeBuild(entries: Record<string, string>, outDir: string): InlineConfig
export function pageBuild(
  pages: string[],
  outDir: string,
  options?: {minify?: boolean},
): Promise<InlineConfig>
export type Part = "host" | "pages" | "shell" | "bundled-plugins" | "development"
export const allParts: Part[]
export function isAnyStale(parts?: Part[]): boolean
export function buildStale(parts?: Part[]): Promise<void>
