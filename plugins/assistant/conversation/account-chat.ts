import {askBackend} from "../host"
import type {Limits} from "./history"
import type {AnswerMessage} from "./messages"
import type {ModelChoice} from "./models"

interface AccountQuestion {
  requestId: string
  conversationId: string
  /** The conversation up to here, the question last. */
  messages: object[]
}

interface AccountAnswer {
  status: string
  error_code?: string
  message?: {content?: string}
  reasoning?: string
}

const PAUSE_MS = 1000
/** How often in a row the question whether the answer is there may fail: it is paid for, and a new one costs again. */
const MOST_FAILURES = 10

/** The service takes half a million bytes, and a character may need three. */
export const accountLimits: Limits = {messages: 80, characters: 120_000, attached: 120_000}

/** Asks a model of the account. The service answers when it is asked again, not word by word. */
export async function askAccountModel(
  {requestId, conversationId, messages}: AccountQuestion,
  {accountId, provider, model, price, longest}: NonNullable<ModelChoice["account"]>,
  answer: AnswerMessage,
  signal: AbortSignal,
) {
  let state = await askBackend<AccountAnswer>("startAccountChat", {
    account_id: accountId,
    request_id: requestId,
    conversation_id: conversationId,
    provider_code: provider,
    model_code: model,
    messages,
    max_output_tokens: longest,
    expected_price_revision: price,
  })
  for (let failures = 0; !["succeeded", "failed", "cancelled", "not_found"].includes(state.status); ) {
    await new Promise(resolve => setTimeout(resolve, PAUSE_MS))
    signal.throwIfAborted()
    try {
      state = await askBackend<AccountAnswer>("readAccountChat", {requestId, accountId})
      failures = 0
    } catch (error) {
      if (++failures === MOST_FAILURES) throw error
    }
  }
  if (state.status !== "succeeded") throw new Error(state.error_code ?? state.status)
  answer.text = state.message?.content ?? ""
  answer.reasoning = state.reasoning ?? ""
}
