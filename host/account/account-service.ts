import {isRecord} from "../../packages/core"
import {networkFetch} from "../network"
import {failure, type texts} from "./texts"

const TIME_LIMIT = 12_000

/** What the service refuses, told apart by HTTP status and by the service's own word. */
interface Refusal extends Error {
  status: number
  code?: string
}

const refusalCodes = [
  "invalid_request",
  "insufficient_points",
  "price_changed",
  "ai_service_unavailable",
  "ai_billing_not_enabled",
  "billing_state_conflict",
  "access_denied",
] as const satisfies (keyof (typeof texts)["en"])[]

async function refusalOf(response: {status: number; json(): Promise<unknown>}): Promise<Refusal> {
  const {status} = response
  let code: unknown
  try {
    code = ((await response.json()) as {error?: unknown}).error
  } catch {
    // It says no more than its status.
  }
  const known = refusalCodes.find(word => word === code)
  const error = failure(status === 401 ? "expired" : (known ?? "unreachable"))
  return Object.assign(error, {status, ...(typeof code === "string" && {code})})
}

export const isRefusal = (error: unknown, ...statuses: number[]): error is Refusal =>
  error instanceof Error && statuses.includes((error as Partial<Refusal>).status!)

type Reply = Record<string, unknown>

const notReached = (cause: unknown): never => {
  throw Object.assign(failure("unreachable"), {cause})
}

/** Asks the account service: with a body as POST, else as GET. */
export async function accountRequest(
  apiBase: string,
  path: string,
  {token, body}: {token?: string; body?: unknown} = {},
): Promise<Reply> {
  const response = await networkFetch(new URL(path, apiBase).href, {
    redirect: "error",
    signal: AbortSignal.timeout(TIME_LIMIT),
    headers: {
      ...(body !== undefined && {"Content-Type": "application/json"}),
      ...(token && {Authorization: `Bearer ${token}`}),
    },
    ...(body !== undefined && {method: "POST", body: JSON.stringify(body)}),
  }).catch(notReached)
  if (!response.ok) throw await refusalOf(response)
  // A network that wants a login answers with a page.
  const reply: unknown = await response.json().catch(notReached)
  return isRecord(reply) ? reply : {}
}
