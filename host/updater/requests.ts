import {arch, platform, release, type} from "node:os"
import {type BuildInfo, getSystemInfo, getVersion} from "../../packages/core/channels/updater"
import type {Ipc} from "../ipc"

/** Tells windows which version this is, and what it runs on. */
export function registerUpdaterIpc({ipc, build}: {ipc: Ipc; build: BuildInfo}) {
  ipc.serve(
    {getVersion, getSystemInfo},
    {
      getVersion: () => build.version,
      getSystemInfo: () => ({
        version: build.version,
        buildInfo: build,
        platform: platform(),
        osType: type(),
        osRelease: release(),
        arch: arch(),
      }),
    },
  )
}
