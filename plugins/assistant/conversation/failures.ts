import {errorMessage} from "../../../packages/core"
import type {Texts} from "../texts"

/** Why there is no answer: what the user can do about it, and what the host tells. */
export interface Failure {
  text: string
  details?: string
}

/** What the messages of services and of the network mean. The first that fits counts. */
const causes: [RegExp, keyof Texts["failures"]][] = [
  [/HTTP 402|insufficient[ _]|balance\b|quota|billing|credit|余额|额度/i, "noCredit"],
  [/HTTP 40[13]|api[ _]key/i, "wrongKey"],
  [/HTTP 413|context[ _]length|maximum context|too (?:long|large|many tokens)|过长|过大/i, "tooLong"],
  [/access_denied|model_not_available/, "notAllowed"],
  [/HTTP 404|model\b.*\b(?:not|unknown)|model_not|unknown.*model/i, "unknownModel"],
  [/HTTP (?:429|503|529)|overloaded|rate[ _]limit/i, "busy"],
  [/HTTP 5\d\d/, "trouble"],
  [/HTTP 4\d\d|invalid_request/, "refused"],
  [/timed? ?out|超时/i, "tooSlow"],
  [/provider (?:streaming )?error|reported a streaming error|报告错误/i, "trouble"],
  // A website answers where the service should, or the page of a network that wants a login.
  [/HTTP 2\d\d.*text\/html/, "noConnection"],
  [/HTTP 2\d\d|ended before|中断/, "brokenOff"],
  [/ENOTFOUND|ECONN|EAI_AGAIN|EHOST|ENET|ERR_|fetch failed|terminated|certificate|socket/i, "noConnection"],
]

/** A gateway's page says nothing that its text doesn't. */
const withoutTags = (text: string) =>
  text
    .replace(/<(style|script|title)\b.*?<\/\1>|<[^>]*>/gis, " ")
    .replace(/[^\S\n]+/g, " ")
    .replace(/(?: ?\n ?)+/g, "\n")
    .trim()

/**
 * The host begins with the number of the request whatever a service or the network has answered. The account's service
 * gives codes, "insufficient_points", and the way to it fails in the network's words.
 */
const isTechnical = (message: string) =>
  /\bRequest: |请求：|\n|^[a-z]+(?:_[a-z]+)+$|^fetch failed$|^terminated$|aborted due to timeout/.test(
    message,
  )

export function explainFailure(error: unknown, {failures, failed}: Texts): Failure {
  const message = errorMessage(error)
  if (message && !isTechnical(message)) return {text: message}
  const cause = causes.find(([pattern]) => pattern.test(message))
  return {text: cause ? failures[cause[1]] : failed, details: withoutTags(message)}
}
