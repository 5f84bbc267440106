/*
 * Holds the sentences of the account code in English and Chinese, and makes from them the function
 * that creates its failures. The English table fixes the set of keys, and the Chinese one has to
 * match it. Code that knows the language can read a sentence directly, as the browser sign-in does
 * for its pages. Other code names a key through `failure`, so that it needs no language where the
 * error arises.
 */
import type {Language} from "../../shell"
import {failuresFrom} from "../localized-error"

/**
 * The keys are what the rest of the code refers to, so a renamed key must change at its users too.
 * Those of the first group written with underscores are codes that come from the service and have
 * to keep their spelling. It isn't declared `as const`: each value has the type `string`, which
 * lets a translation have other words under the same key.
 */
const english = {
  // What the account service refuses, by its codes
  invalid_request: "The request doesn't meet the requirements of the model service.",
  insufficient_points: "There are not enough points left. Please top up first.",
  price_changed: "The model's price has changed. Please load the models again.",
  ai_service_unavailable: "The model service is unavailable at the moment. Please try again later.",
  ai_billing_not_enabled: "Billing for this model is not enabled yet.",
  billing_state_conflict:
    "The model request is in another state by now. Please go on with the first request.",
  access_denied: "This account may not use the model.",
  expired: "Your sign-in has expired. Please sign in again.",
  unreachable: "The account service can't be reached at the moment. Please try again later.",

  // Signing in
  incomplete: "The sign-in service answered incompletely.",
  changed: "You have signed in or out meanwhile. Please try again.",
  unreadable: "The saved sign-in can't be read. Please sign in again.",
  unreadableFile: "The saved sign-in can't be read. Please sign out and try again.",
  noEncryption: "The system's credential encryption is unavailable, so the sign-in can't be saved safely.",
  notVerified: "The account's identity could not be verified.",
  noPoints: "Points are unavailable at the moment. Please refresh later.",
  notHere: "Signing in is offered only on the mainland China route.",
  noBrowser: "The browser could not be opened. Please try again.",

  // Pages that the browser shows at the end
  invalidCallback: "This sign-in link is not valid. Please go back to Folivant and try again.",
  signedIn: "You are signed in. Please go back to Folivant. You can close this page.",
  notSignedIn: "The sign-in was not completed. Please go back to Folivant and sign in again.",

  // Models
  noModelsHere: "This route offers no account models.",
  signInFirst: "Please sign in to Folivant first.",
  otherAccount: "The account has changed. Please choose the model again and send.",
  accountOrRouteChanged: "The account or the service route has changed.",
  invalidModelRequest: "Invalid model request.",
  reloadModels: "Please load the account's models again.",
  tooLong:
    "Messages and context exceed the limit of the service. Please select less or shorten the conversation.",
  invalidRequestId: "Invalid model request ID.",
  invalidConversationId: "Invalid conversation ID.",
  unsupportedOperation: "Unsupported account model operation.",
  notReady: "The account model service is not ready yet.",
}

/**
 * The type demands a table for each language, and in each table exactly the keys of the English
 * one. A sentence added only in English therefore fails the type check instead of showing up as
 * `undefined` to a Chinese reader. `BrowserSignIn` picks its table once per callback with
 * `texts[language]`, and takes `signedIn`, `notSignedIn` or `invalidCallback` from it.
 */
export const texts: Record<Language, typeof english> = {
  en: english,
  "zh-CN": {
    invalid_request: "请求参数不符合国内模型服务要求。",
    insufficient_points: "可用余额不足，请先补充额度。",
    price_changed: "模型价格已更新，请重新加载模型。",
    ai_service_unavailable: "国内模型服务暂时不可用，请稍后重试。",
    ai_billing_not_enabled: "国内模型计费尚未启用。",
    billing_state_conflict: "模型请求状态冲突，请继续查询原请求。",
    access_denied: "当前账号没有使用此模型的权限。",
    expired: "登录已过期，请重新登录。",
    unreachable: "暂时无法连接账号服务，请稍后重试。",

    incomplete: "登录服务返回的信息不完整。",
    changed: "登录状态已变化，请重试。",
    unreadable: "无法读取已保存的登录，请重新登录。",
    unreadableFile: "无法读取已保存的登录信息，请退出登录后重试。",
    noEncryption: "系统凭据加密不可用，无法安全保存登录。",
    notVerified: "登录身份验证失败。",
    noPoints: "积分暂时无法获取，请稍后刷新。",
    notHere: "登录仅在中国大陆线路提供。",
    noBrowser: "无法打开浏览器，请重试。",

    invalidCallback: "无效的登录回调，请返回 Folivant 重试。",
    signedIn: "登录成功，请返回 Folivant。你可以关闭此页面。",
    notSignedIn: "登录未完成，请返回 Folivant 重新登录。",

    noModelsHere: "当前线路不提供账号模型服务。",
    signInFirst: "请先登录 Folivant。",
    otherAccount: "登录账号已变化，请重新选择模型后发送。",
    accountOrRouteChanged: "登录账号或服务线路已变化。",
    invalidModelRequest: "无效的模型请求。",
    reloadModels: "请重新加载账号模型。",
    tooLong: "消息和上下文超过服务限制，请缩小选区或减少历史消息。",
    invalidRequestId: "无效的模型请求编号。",
    invalidConversationId: "无效的会话编号。",
    unsupportedOperation: "不支持的账号模型操作。",
    notReady: "账号模型服务尚未初始化。",
  },
}

/**
 * Bound to this table, so that account code throws by key. The table has to be declared above,
 * since this runs while the module loads.
 */
export const failure = failuresFrom(texts)
