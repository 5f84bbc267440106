export interface BuildInfo {
  schemaVersion: 1
  mode: string
  version: string
  /** 40 hexadecimal digits. */
  gitCommit: string
  gitTags: string[]
  gitDescribe: string
  /** The sources had changes that are in no commit. */
  dirty: boolean
  /** ISO date and time in UTC. */
  builtAt: string
  /** Version, mode, commit and time in one word. */
  buildId: string
}

/** Put in by the build. */
declare const __BUILD_INFO__: BuildInfo

export const currentBuildInfo = (): BuildInfo => __BUILD_INFO__
