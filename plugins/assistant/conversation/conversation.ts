import {computed, reactive, ref, toRaw} from "vue"
import {normalizeWorkspaceRoot} from "../../../packages/core"
import {aiApi, askBackend, desktopExperienceApi} from "../host"
import {textsFor} from "../texts"
import {accountLimits, askAccountModel} from "./account-chat"
import {explainFailure, type Failure} from "./failures"
import {sentHistory} from "./history"
import {keepConversation} from "./keeping"
import type {Access, AnswerMessage, Conversation, Message, UserMessage} from "./messages"
import {askModel} from "./model-stream"
import {type ModelChoice, model, refreshModels} from "./models"
import {callTool, instructions, listTools, type ToolScope, workspaceRoot} from "./tools"

const MOST_STEPS = 24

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
/** The conversation before this one, until this one has a message. */
const previous = ref<Conversation>()
export const isAnswering = ref(false)
/** Why the last answer broke off. */
export const failure = ref<Failure>()

/** Whether the conversation is about another folder than the window's: its notes can't be reached from here. */
export const isElsewhere = computed(
  () =>
    conversation.folder !== "" &&
    normalizeWorkspaceRoot(conversation.folder) !== normalizeWorkspaceRoot(workspaceRoot()),
)

let locale = "en"
/** The answer under way, and the request that it waits for. */
let running: {abort: AbortController; requestId?: string} | undefined

export function speak(language: string) {
  locale = language
}

let restoring: Promise<void> | undefined

/** Brings back the last conversation, as soon as somebody looks for it, and keeps what follows. */
export function restore(): Promise<void> {
  restoring ??= keepConversation(conversation, () => isAnswering.value)
  return restoring
}

/** Begins anew. The conversation before can be taken up again until the new one has a message. */
export function startAgain() {
  stop()
  failure.value = undefined
  if (conversation.messages.length) previous.value = {...conversation}
  Object.assign(conversation, fresh(conversation.access))
}

export const canGoBack = computed(() => previous.value !== undefined && !conversation.messages.length)

export function goBack() {
  Object.assign(conversation, previous.value)
  previous.value = undefined
}

// ------------------------------------------------------------------------------ talking

export function stop() {
  const {abort, requestId} = running ?? {}
  abort?.abort()
  if (!requestId) return
  aiApi.cancel(requestId).catch(() => {})
  askBackend("cancelTool", requestId).catch(() => {})
}

/** Asks a question; the answer, and the steps that lead to it, follow in the conversation. */
export async function ask(question: Omit<UserMessage, "role">) {
  previous.value = undefined
  conversation.messages.push({role: "user", ...question})
  await answerLast()
}

/** Asks the last question again. */
export async function retry() {
  const last = conversation.messages.findLastIndex(({role}) => role === "user")
  if (last < 0) return
  conversation.messages.splice(last + 1)
  await answerLast()
}

async function answerLast() {
  const choice = model.value
  if (isAnswering.value || !choice) return
  const abort = new AbortController()
  const {messages} = conversation
  failure.value = undefined
  running = {abort}
  isAnswering.value = true
  desktopExperienceApi.companionActivity("thinking-start").catch(() => {})
  try {
    await answer(choice, abort)
  } catch (error) {
    dropEmptyAnswer(messages)
    if (abort.signal.aborted) noteStop(messages)
    else failure.value = explainFailure(error, textsFor(locale))
    // Its price may be another one by now.
    if (choice.account) void refreshModels()
  } finally {
    running = undefined
    isAnswering.value = false
    desktopExperienceApi.companionActivity("thinking-end").catch(() => {})
  }
}

function dropEmptyAnswer(messages: Message[]) {
  const last = messages.at(-1)
  if (last?.role === "assistant" && !last.text && !last.calls.length) messages.pop()
}

function noteStop(messages: Message[]) {
  const last = messages.at(-1)
  if (last?.role === "assistant") last.end = "stopped"
  else messages.push({role: "assistant", text: "", reasoning: "", calls: [], end: "stopped"})
}

function beginAnswer(): AnswerMessage {
  conversation.messages.push({role: "assistant", text: "", reasoning: "", calls: []})
  return conversation.messages.at(-1) as AnswerMessage
}

/** What the assistant may do for this conversation; nothing when it only chats. */
function toolScope(): ToolScope | undefined {
  if (conversation.access === "chat") return undefined
  conversation.folder ||= workspaceRoot()
  if (!conversation.folder) throw new Error(textsFor(locale).openFolderFirst)
  if (isElsewhere.value) return undefined
  return {
    permission: conversation.access === "propose" ? "workspace-write" : "read-only",
    workspaceRoot: conversation.folder,
  }
}

async function answer(choice: ModelChoice, abort: AbortController) {
  const {messages} = conversation
  // To read a long conversation takes much longer while changes in it are followed.
  const written = toRaw(messages)
  const begin = () => {
    abort.signal.throwIfAborted()
    const requestId = crypto.randomUUID()
    running = {abort, requestId}
    return requestId
  }
  if (choice.account) {
    const question = {
      requestId: begin(),
      conversationId: conversation.id,
      messages: sentHistory(written, false, accountLimits),
    }
    return askAccountModel(question, choice.account, beginAnswer(), abort.signal)
  }
  const scope = toolScope()
  const tools = scope && (await listTools(scope, abort.signal))
  const system = {role: "system", content: instructions(scope ? conversation.access : "chat", locale)}
  for (let step = 0; step < MOST_STEPS; step++) {
    const requestId = begin()
    const history = [system, ...sentHistory(written, Boolean(tools))]
    const said = beginAnswer()
    await askModel(requestId, {messages: history, tools}, choice.provider!, said)
    if (!scope || !said.calls.length) return
    for (const call of said.calls) {
      const result = await callTool(call, scope, requestId, abort.signal)
      messages.push({role: "tool", callId: call.id, name: call.name, ...result})
    }
  }
  throw new Error(textsFor(locale).tooManySteps)
}
