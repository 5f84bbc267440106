import type {
  AiCredentials,
  ChatDelta,
  ChatMessage,
  ChatOptions,
  ModelAnswer,
  ModelOptions,
  ModelRequest,
  ModelStreamFrame,
} from "../../packages/core/channels/ai"
import type {Language} from "../../shell"
import {networkFetch, type ProxyChoice} from "../network"
import {answerAsStream, readAnswer, readChatAnswer, readChatStream, relayModelStream} from "./answers"
import {
  type CheckedModelRequest,
  type ModelMessage,
  mergeSystemPrompt,
  normalizeChatMessages,
  validateModelRequest,
} from "./conversation"
import {formatAiError, httpErrorFromResponse} from "./error-texts"
import {type AiSettingsFile, aiProviders, isPlainId, type StoredProvider} from "./settings-file"
import {normalizeAiSettings, setHeader, validateCustomHeaders} from "./settings-rules"
import {failure} from "./texts"

/** Who asks: a window, which may leave while its request runs. */
export interface Asker {
  id: number
  language: Language
  /** Answers a function that stops the watch. */
  onGone(leave: () => void): () => void
}

type Response = Awaited<ReturnType<typeof networkFetch>>
type Body = Omit<CheckedModelRequest, "messages"> & {messages: ModelMessage[]}

interface Request extends ModelOptions {
  asker: Asker
  id: string
  body: Body
  /** Reads the provider's answer. */
  answer(response: Response, contentType: string, model: string): Promise<unknown>
}

function chatCompletionsUrl(baseUrl: string) {
  const base = baseUrl.replace(/\/+$/, "")
  return base.endsWith("/chat/completions") ? base : `${base}/chat/completions`
}

function buildAiHeaders({apiKey, customHeaders}: AiCredentials) {
  const headers: Record<string, string> = {"Content-Type": "application/json"}
  if (apiKey) headers.Authorization = `Bearer ${apiKey}`
  for (const [name, value] of Object.entries(customHeaders)) setHeader(headers, name, value)
  return headers
}

const countParts = (messages: ModelMessage[], type: string) =>
  messages.flatMap(({content}) => (Array.isArray(content) ? content : [])).filter(part => part.type === type)
    .length

const isEventStream = (contentType: string) => contentType.includes("text/event-stream")

/** Passes the windows' requests on to the models of the user's providers. Keys never leave the host. */
export class AiRelay {
  private readonly running = new Map<string, AbortController>()

  constructor(private readonly settings: AiSettingsFile) {}

  cancel(asker: Pick<Asker, "id">, id: string) {
    this.running.get(`${asker.id}:${id}`)?.abort()
  }

  async chat(
    asker: Asker,
    id: string,
    messages: ChatMessage[],
    {stream, ...options}: ChatOptions,
    onDelta: (delta: ChatDelta) => void,
  ): Promise<string> {
    this.checkId(id)
    const tell = (delta: {content: string; reasoning: string}) => onDelta({id, ...delta})
    return (await this.run({
      ...options,
      asker,
      id,
      body: {stream: stream === true, messages: normalizeChatMessages(messages)},
      async answer({body}, contentType) {
        if (stream && isEventStream(contentType)) return readChatStream(body, tell)
        const whole = readChatAnswer(await readAnswer(body))
        if (stream) tell(whole)
        return whole.content
      },
    })) as string
  }

  async modelRequest(
    asker: Asker,
    id: string,
    request: ModelRequest,
    options: ModelOptions,
    onFrame: (frame: ModelStreamFrame) => void,
  ): Promise<ModelAnswer> {
    this.checkId(id)
    const checked = validateModelRequest(request)
    return (await this.run({
      ...options,
      asker,
      id,
      body: checked,
      async answer({status, body}, contentType, model) {
        const headers = {"content-type": contentType || "application/json"}
        if (!checked.stream) return {status, headers, body: await readAnswer(body)}
        const isStream = isEventStream(contentType)
        const whole = isStream ? undefined : answerAsStream(await readAnswer(body), id, model)
        if (!isStream) headers["content-type"] = "text/event-stream"
        onFrame({id, type: "start", status, headers})
        if (whole === undefined) await relayModelStream(body, text => onFrame({id, type: "data", text}))
        else onFrame({id, type: "data", text: whole})
        onFrame({id, type: "end"})
        return {status, headers, body: ""}
      },
    })) as ModelAnswer
  }

  private checkId(id: unknown) {
    if (!isPlainId(id)) throw new Error("Invalid AI request ID")
  }

  private async run(request: Request): Promise<unknown> {
    const {asker, id} = request
    const key = `${asker.id}:${id}`
    if (this.running.has(key)) throw new Error("AI request already running")
    const abort = new AbortController()
    this.running.set(key, abort)
    const unwatch = asker.onGone(() => abort.abort())
    const attempt: Attempt = {secrets: []}
    try {
      return await this.send(request, abort, attempt)
    } catch (error) {
      throw this.explain(error, request, abort, attempt)
    } finally {
      clearTimeout(attempt.timer)
      this.running.delete(key)
      unwatch()
    }
  }

  private explain(error: unknown, {id, asker}: Request, {signal}: AbortController, attempt: Attempt): Error {
    const {timedOutAfter, response, secrets} = attempt
    if (timedOutAfter) return failure("timedOut", timedOutAfter, id)
    if (signal.aborted) return failure("cancelled")
    const failed = failure("request", id, response)
    failed.cause = error
    return new Error(formatAiError(failed, secrets, asker.language))
  }

  private async provider({providerId, model}: ModelOptions): Promise<StoredProvider> {
    const stored = await this.settings.read()
    const [unnamed] = aiProviders({...stored, providers: undefined})
    const found =
      providerId === undefined ? unnamed : aiProviders(stored).find(provider => provider.id === providerId)
    if (!found) throw failure("providerGone")
    const settings = normalizeAiSettings({...found, ...(model && {model})})
    const models = found.models.length ? found.models : [found.model]
    if (model && !models.includes(model)) throw failure("unknownModel")
    if (!settings.model) throw failure("noModel")
    return {...found, ...settings}
  }

  private async send(request: Request, abort: AbortController, attempt: Attempt): Promise<unknown> {
    const {id, body} = request
    const provider = await this.provider(request)
    const credentials = await this.settings.credentials.decryptAll(provider)
    validateCustomHeaders(credentials.customHeaders)
    attempt.secrets = [credentials.apiKey, ...Object.values(credentials.customHeaders)]
    const {model, temperature, requestTimeoutSeconds, systemPrompt} = provider
    const {messages, stream, ...tools} = body
    const counts = {
      messageCount: messages.length,
      imageCount: countParts(messages, "image_url"),
      fileCount: countParts(messages, "file"),
    }
    console.log("[ai] request", JSON.stringify({requestId: id, model, ...counts}))
    if (requestTimeoutSeconds)
      attempt.timer = setTimeout(() => {
        attempt.timedOutAfter = requestTimeoutSeconds
        abort.abort()
      }, requestTimeoutSeconds * 1000)
    const merged = mergeSystemPrompt(systemPrompt, messages)
    abort.signal.throwIfAborted()
    const response = await networkFetch(chatCompletionsUrl(provider.baseUrl), {
      method: "POST",
      redirect: "error",
      credentials: "omit",
      signal: abort.signal,
      headers: buildAiHeaders(credentials),
      body: JSON.stringify({model, temperature, ...tools, stream, messages: merged}),
      proxy: proxyOf(provider),
    })
    const contentType = response.headers.get("content-type") ?? ""
    attempt.response = `HTTP ${response.status} · Content-Type: ${contentType || "(missing)"}`
    if (!response.ok) throw await httpErrorFromResponse(response)
    return request.answer(response, contentType, model)
  }
}

/** What is known of a running request when it fails. */
interface Attempt {
  secrets: string[]
  timer?: NodeJS.Timeout
  timedOutAfter?: number
  response?: string
}

const proxyOf = ({proxyMode, proxyUrl}: StoredProvider): ProxyChoice =>
  proxyMode === "custom" ? {mode: "custom", url: proxyUrl} : {mode: proxyMode}
