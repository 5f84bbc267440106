/*
 * Words the updater's failures in English and Chinese and makes errors of them. The English
 * entries set the shape that the other language must follow, so a missing key or a wrong parameter
 * type stops the compiler. Code that throws names only a key and its values, and the language is
 * chosen later, where the error is shown.
 */
import type {Language} from "../../shell"
import {failuresFrom} from "../localized-error"

/**
 * An entry is a function where the sentence needs a value, else plain text.
 */
const english = {
  unreachable: "The update service can't be reached. Please check your connection and try again",
  interrupted: "The download was interrupted. Please try again",
  httpFailed: (status: number) => `The update service refused the request (HTTP ${status})`,
  invalidAnswer: "The update service answered with invalid data",
  noUpdate: "There is no update to download",
  invalidAddress: "The address of the update is not valid",
  noChecksum: "The update has no valid SHA-512 or SHA-256 checksum",
  // Also used when a successful answer has no body, so the number isn't always an error status.
  downloadFailed: (status: number) => `The update could not be downloaded (HTTP ${status})`,
  // Both parameters are numbers, so the compiler won't notice if they are swapped: expected comes
  // first.
  wrongSize: (expected: number, actual: number) =>
    `The size of the update doesn't match (expected ${expected}, got ${actual})`,
  damaged: "The update could not be verified; the file may be damaged",
  invalidRecord: "The update's checksum is not valid",
  wrongSizeAgain: "The size of the update doesn't match. Please download it again",
  damagedAgain: "The update could not be verified. Please download it again",
  downloadFirst: "Please download the update first",
  development: "A run from the sources doesn't start the installer. Please test with a packaged application",
  outdated: "The update's details are outdated. Please check again",
  saveTimedOut:
    "Saving the documents took too long, so the installation was cancelled. Please save, close the other windows and try again.",
  saveFailed: (reason: string) => `Saving the documents failed, so the installation was cancelled: ${reason}`,
  notReplaced: (program: string) =>
    `The new version can't take the place of ${program}. Please check that you may write there, and that the disk isn't full`,
  notStarted: (reason: string) => `The installer could not be started: ${reason}`,
  invalidVersion: "Invalid update version",
}

/**
 * The type of the English object holds string, not the exact sentences, so translations differ in
 * words but not in keys.
 */
export const texts: Record<Language, typeof english> = {
  en: english,
  "zh-CN": {
    unreachable: "无法连接更新服务，请检查网络后重试",
    interrupted: "下载中断，请重试",
    // Parameter types are inferred from the English entry.
    httpFailed: status => `更新服务请求失败（HTTP ${status}）`,
    invalidAnswer: "更新服务返回了无效数据",
    noUpdate: "当前没有可下载的更新",
    invalidAddress: "更新包地址无效",
    noChecksum: "更新包缺少有效的 SHA-512 或 SHA-256 校验值",
    downloadFailed: status => `更新包下载失败（HTTP ${status}）`,
    wrongSize: (expected, actual) => `更新包大小不匹配（期望 ${expected}，实际 ${actual}）`,
    damaged: "更新包校验失败，文件可能已损坏",
    invalidRecord: "更新包校验信息无效",
    wrongSizeAgain: "更新包大小不匹配，请重新下载",
    damagedAgain: "更新包校验失败，请重新下载",
    downloadFirst: "请先下载更新包",
    development: "开发模式不会启动安装器，请在打包后的应用中测试安装",
    outdated: "更新信息已失效，请重新检测更新",
    saveTimedOut: "保存文档超时，已取消安装。请保存并关闭其他窗口后重试。",
    saveFailed: reason => `保存文档失败，已取消安装：${reason}`,
    notReplaced: program => `新版本无法替换 ${program}。请检查写入权限和磁盘空间`,
    notStarted: reason => `无法启动安装器：${reason}`,
    invalidVersion: "无效的更新版本",
  },
}

/**
 * For example, failure("wrongSize", 100, 90) reads "expected 100, got 90" in English.
 */
export const failure = failuresFrom(texts)
