/*
 * Holds the words that the user sees about plugin backends, in each language, and makes from them
 * the function that builds failures. Callers pass it a key such as notEnabled, and the argument
 * too where the text is a function.
 */
import type {Language} from "../../shell"
import {failuresFrom} from "../localized-error"

const english = {
  permissions: "Plugin permissions",
  allowBackend: (plugin: string) => `Allow ${plugin} to run a local backend?`,
  backendDetail:
    "This plugin can access local files and the network. If it declares model-service, it can call account models and incur wallet charges. Its backend runs in an isolated worker. Only allow plugins you trust.",
  allow: "Allow",
  cancel: "Cancel",

  notGranted: "Plugin backend permission was not granted",
  notEnabled: "Plugin backend is not enabled",
  packageChanged: "Plugin package changed; enable it again",
  disabled: "Plugin backend was disabled",
  replaced: "Plugin backend package changed",
  timedOut: "Plugin backend request timed out",
  // The caller passes the code as a string: 1 gives "Plugin backend stopped (1)".
  stopped: (code: string) => `Plugin backend stopped (${code})`,
  needsNewer: "Plugin requires a newer Folivant version",
}

/**
 * The type demands the same keys in each language, so a text added to english alone doesn't
 * compile.
 */
export const texts: Record<Language, typeof english> = {
  en: english,
  "zh-CN": {
    permissions: "插件权限",
    allowBackend: plugin => `允许 ${plugin} 运行本地后端？`,
    backendDetail:
      "此插件可以访问本地文件和网络。如果它声明了 model-service，则可以调用账户模型并产生钱包费用。其后端在隔离的工作进程中运行。请只允许你信任的插件。",
    allow: "允许",
    cancel: "取消",

    notGranted: "未授予插件后端权限",
    notEnabled: "插件后端未启用",
    packageChanged: "插件包已更改，请重新启用",
    disabled: "插件后端已停用",
    replaced: "插件后端包已更改",
    timedOut: "插件后端请求超时",
    stopped: code => `插件后端已停止（${code}）`,
    needsNewer: "插件需要更新版本的 Folivant",
  },
}

export const failure = failuresFrom(texts)
