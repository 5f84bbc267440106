/** Looking for a newer version, downloading and installing it. */
import {event, request} from "../channel"

export interface UpdateInfo {
  version: string
  /** Whether the update is offered to this installation. */
  enabled: boolean
  /** Address of the installer. */
  file?: string
  /** Hexadecimal digits; one of the two is enough. */
  sha512?: string
  sha256?: string
  /** Bytes. */
  size?: number
  update_info?: {markdown?: string; features?: string[]; bugs?: string[]}
}

export interface UpdaterStatus {
  state: "checking" | "available" | "not-available" | "downloading" | "downloaded" | "installing" | "error"
  info?: UpdateInfo
  /** 0 to 100. */
  progress?: number
  message?: string
  /** Not asked for by the user. */
  automatic?: boolean
}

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

export interface SystemInfo {
  version: string
  buildInfo?: BuildInfo
  platform: string
  osType: string
  osRelease: string
  arch: string
}

export const check = request<[], UpdateInfo>("updater/check")
/** Answers the installer's path. */
export const download = request<[], string>("updater/download")
export const install = request<[], void>("updater/install")
export const ignoreVersion = request<[version: string], void>("updater/ignoreVersion")
export const windowReady = request<[preparationId: string, error?: string], void>("updater/windowReady")
export const getVersion = request<[], string>("updater/getVersion")
export const getAuto = request<[], boolean>("updater/getAuto")
export const setAuto = request<[enabled: boolean], void>("updater/setAuto")
export const getSystemInfo = request<[], SystemInfo>("updater/getSystemInfo")

export const status = event<[status: UpdaterStatus]>("updater/status")
/** The window finishes its work before the update is installed. */
export const prepare = event<[preparationId: string]>("updater/prepare")
