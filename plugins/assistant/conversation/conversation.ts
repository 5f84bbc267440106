import {reactive, ref, watch} from "vue"
import {aiApi, askBackend, desktopExperienceApi} from "../host"
import {textsFor} from "../texts"
import {askAccountModel} from "./account-chat"
import {
  type AnswerMessage,
  latest,
  type Message,
  toChatMessages,
  toModelMessage,
  type UserMessage,
} from "./messages"
import {askModel} from "./model-stream"
import {type ModelChoice, model} from "./models"
import {type Access, callTool, instructions, listTools, type ToolScope, workspaceRoot} from "./tools"

const MOST_STEPS = 24

interface Conversation {
  id: string
  messages: Message[]
  access: Access
  /** The folder that the assistant may read, from its first question on. */
  folder: string
}

const fresh = (access: Access = "read"): Conversation => ({
  id: crypto.randomUUID(),
  messages: [],
  access,
  folder: "",
})

/**
 * The window's one conversation. It lives outside of the views, which come and go while an answer is on its way.
 */
export const conversation = reactive<Conversation>(fresh())
export const isAnswering = ref(false)
/** Why the last answer broke off, as the host tells it. */
export const failure = ref("")

let locale = "en"
let running: {abort: AbortController; requestId: string} | undefined

export function speak(language: string) {
  locale = language
}

// ------------------------------------------------------------------------------ keeping it

let restoring: Promise<void> | undefined

/** Brings back the last conversation, as soon as somebody looks for it. */
export function restore(): Promise<void> {
  restoring ??= askBackend<Conversation | null>("load")
    .then(stored => {
      if (stored && Array.isArray(stored.messages) && !conversation.messages.length)
        Object.assign(conversation, stored)
    })
    .catch(() => {})
  return restoring
}

/** Changes with every word; cheap to ask for while an answer streams in. */
function progress(): string {
  const {id, access, messages} = conversation
  const last = messages.at(-1)
  const length = last?.role === "assistant" ? last.text.length + last.reasoning.length : 0
  return [id, access, messages.length, length, failure.value].join()
}

let saving: ReturnType<typeof setTimeout> | undefined
watch(progress, () => {
  // An answer that takes long is kept as far as it has come.
  if (!saving)
    saving = setTimeout(async () => {
      saving = undefined
      await restore()
      await askBackend("save", conversation).catch(error =>
        console.warn("The conversation isn't saved", error),
      )
    }, 1000)
})

export function startAgain() {
  stop()
  failure.value = ""
  Object.assign(conversation, fresh(conversation.access))
}

// ------------------------------------------------------------------------------ talking

export function stop() {
  running?.abort.abort()
  if (running) aiApi.cancel(running.requestId).catch(() => {})
}

/** Asks a question; the answer, and the steps that lead to it, follow in the conversation. */
export async function ask(question: Omit<UserMessage, "role">) {
  failure.value = ""
  conversation.messages.push({role: "user", ...question})
  await answerLast()
}

/** Asks the last question again. */
export async function retry() {
  const last = conversation.messages.findLastIndex(({role}) => role === "user")
  if (last < 0) return
  conversation.messages.splice(last + 1)
  failure.value = ""
  await answerLast()
}

async function answerLast() {
  const choice = model.value
  if (isAnswering.value || !choice) return
  const abort = new AbortController()
  isAnswering.value = true
  desktopExperienceApi.companionActivity("thinking-start").catch(() => {})
  try {
    await answer(choice, abort)
  } catch (error) {
    if (!abort.signal.aborted)
      failure.value = (error instanceof Error && error.message) || textsFor(locale).failed
  } finally {
    dropEmptyAnswer()
    running = undefined
    isAnswering.value = false
    desktopExperienceApi.companionActivity("thinking-end").catch(() => {})
  }
}

function dropEmptyAnswer() {
  const last = conversation.messages.at(-1)
  if (last?.role === "assistant" && !last.text && !last.calls.length) conversation.messages.pop()
}

function beginAnswer(): AnswerMessage {
  conversation.messages.push({role: "assistant", text: "", reasoning: "", calls: []})
  return conversation.messages.at(-1) as AnswerMessage
}

async function answer(choice: ModelChoice, abort: AbortController) {
  const isPlain = conversation.access === "chat" || Boolean(choice.account)
  if (!isPlain) return answerWithTools(choice, abort)
  const requestId = crypto.randomUUID()
  running = {abort, requestId}
  const messages = toChatMessages(latest(conversation.messages, 80))
  const said = beginAnswer()
  if (choice.account)
    return askAccountModel(requestId, conversation.id, choice.account, messages, said, abort.signal)
  const stopListening = aiApi.onDelta(({id, content, reasoning}) => {
    if (id !== requestId) return
    said.text += content
    said.reasoning += reasoning
  })
  try {
    await aiApi.chat(requestId, messages, {...choice.provider, stream: true})
  } finally {
    stopListening()
  }
}

async function answerWithTools(choice: ModelChoice, abort: AbortController) {
  const texts = textsFor(locale)
  conversation.folder ||= workspaceRoot()
  if (!conversation.folder) throw new Error(texts.openFolderFirst)
  const scope: ToolScope = {
    permission: conversation.access === "propose" ? "workspace-write" : "read-only",
    workspaceRoot: conversation.folder,
  }
  const tools = await listTools(scope)
  const system = {role: "system", content: instructions(conversation.access, locale)}
  for (let step = 0; step < MOST_STEPS; step++) {
    abort.signal.throwIfAborted()
    const requestId = crypto.randomUUID()
    running = {abort, requestId}
    const messages = [system, ...latest(conversation.messages, 120).map(toModelMessage)]
    const said = beginAnswer()
    await askModel(requestId, {messages, tools}, choice.provider!, said)
    if (!said.calls.length) return
    for (const call of said.calls) {
      abort.signal.throwIfAborted()
      const result = await callTool(call, scope, requestId)
      conversation.messages.push({role: "tool", callId: call.id, name: call.name, ...result})
    }
  }
  throw new Error(texts.tooManySteps)
}
