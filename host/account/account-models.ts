/*
 * Checks chat requests before they reach the service and sends them through the session, which
 * ties them to the signed-in account. Plugins come in through operation, which marks their ids and
 * then uses the same methods as other callers. The changed callback runs after a chat has started
 * and when a lookup finds it ended.
 */
import {createHash} from "node:crypto"
import {isRecord} from "../../packages/core"
import {isRefusal} from "./account-service"
import type {AccountSession} from "./account-session"
import {failure} from "./texts"

const requestFields = [
  "account_id",
  "request_id",
  "conversation_id",
  "provider_code",
  "model_code",
  "messages",
  "max_output_tokens",
  "expected_price_revision",
  "reasoning_effort",
  "provider_payload",
]
const longestRequest = 512_000
const finalStates = ["succeeded", "failed", "cancelled"]

/**
 * The first character must be a letter or digit; after it word characters, dots and hyphens may
 * follow. An empty string fails.
 */
const isId = (value: unknown, longest: number): value is string =>
  typeof value === "string" && value.length <= longest && /^[a-z\d][\w.-]*$/i.test(value)

/** The maker's models, which the account pays for in points. */
export class AccountModels {
  /** @param changed the wallet may hold another sum */
  constructor(
    private readonly session: Pick<AccountSession, "call">,
    private readonly changed: () => void,
  ) {}

  async models() {
    const {reply, accountId} = await this.session.call("ai/models")
    // Callers send this id back with a chat, so that a change of account in between is noticed.
    return {...reply, account_id: accountId}
  }

  async startChat(request: unknown) {
    if (!isRecord(request) || Object.keys(request).some(field => !requestFields.includes(field)))
      throw failure("invalidModelRequest")
    // The account id stays out of the body: the session compares it with the signed-in account.
    const {account_id: accountId, ...body} = request
    if (typeof accountId !== "string" || !accountId) throw failure("reloadModels")
    // Counts UTF-8 bytes, not characters, and leaves out the account id.
    if (Buffer.byteLength(JSON.stringify(body)) > longestRequest) throw failure("tooLong")
    try {
      const {reply} = await this.session.call("ai/chat", {body, accountId})
      this.changed()
      return reply
    } catch (error) {
      // These refusals become a failed result without charge; others, such as 402 for too few
      // points, are thrown.
      const isRefused =
        (isRefusal(error, 400) && error.code === "invalid_request") ||
        (isRefusal(error, 403) && ["access_denied", "model_not_available"].includes(error.code!))
      if (!isRefused) throw error
      return {
        request_id: request.request_id,
        status: "failed",
        error_code: error.code,
        billing: {status: "no_charge"},
      }
    }
  }

  async getChat(requestId: unknown, accountId: unknown) {
    if (!isId(requestId, 128) || typeof accountId !== "string" || !accountId)
      throw failure("invalidRequestId")
    try {
      const {reply} = await this.session.call(`ai/chat/${encodeURIComponent(requestId)}`, {accountId})
      if (finalStates.includes(reply.status as string)) this.changed()
      return reply
    } catch (error) {
      if (isRefusal(error, 404) && error.code === "chat_not_found")
        return {request_id: requestId, status: "not_found"}
      throw error
    }
  }

  /** What a plugin asks for. Its ids are marked as its own, so that no plugin sees another one's requests. */
  async operation(operation: string, payload: unknown, pluginId: string) {
    // The mark has 15 characters, so an id of 91 grows to 106 and still passes the limit of 128 in
    // getChat.
    const mark = `p_${createHash("sha256").update(pluginId).digest("hex").slice(0, 12)}_`
    const fields = isRecord(payload) ? payload : {}
    const {request_id: requestId, conversation_id: conversationId} = fields
    switch (operation) {
      case "models":
        return this.models()
      case "start":
        if (!isId(requestId, 91) || !isId(conversationId, 91)) throw failure("invalidConversationId")
        return this.startChat({
          ...fields,
          request_id: mark + requestId,
          conversation_id: mark + conversationId,
        })
      case "get": {
        if (!isId(requestId, 128)) throw failure("invalidRequestId")
        // Takes the plugin's own id or the marked one that start sent. An id with another plugin's
        // mark gets this one in front as well, and so names a different request.
        return this.getChat(requestId.startsWith(mark) ? requestId : mark + requestId, fields.account_id)
      }
      default:
        throw failure("unsupportedOperation")
    }
  }
}
