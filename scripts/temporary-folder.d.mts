/*
 * Types for callers in TypeScript; endWithRun needs a started child.
 */
import type {ChildProcess} from "node:child_process"

export function useOwnTemporaryFolder(): void
export function endWithRun(child: ChildProcess): void
