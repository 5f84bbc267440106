import type {BuildInfo} from "../../packages/core/channels/updater"

/** Put in by the build. */
declare const __BUILD_INFO__: BuildInfo

export const currentBuildInfo = (): BuildInfo => __BUILD_INFO__
