import {computed, type InjectionKey, inject, provide, reactive, ref, toRaw} from "vue"
import {samePath} from "../../../packages/core"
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

const emptyDraft = () => ({text: "", attachments: [], selection: ""})

let locale = "en"

export function speak(language: string) {
  locale = language
}

/** A conversation as it goes on. It lives outside of the views, which come and go while an answer is on its way. */
class Talk {
  readonly conversation = reactive<Conversation>(fresh())
  /** The question that the user is writing. */
  readonly draft = reactive<Omit<Required<UserMessage>, "role">>(emptyDraft())
  /** The conversation before this one, until this one has a message. */
  private readonly previous = ref<Conversation>()
  readonly isAnswering = ref(false)
  /** Why the last answer broke off. */
  readonly failure = ref<Failure>()

  /** Whether the conversation is about another folder than the window's: its notes can't be reached from here. */
  readonly isElsewhere = computed(() => {
    const {folder} = this.conversation
    return folder !== "" && !samePath(folder, workspaceRoot())
  })
  readonly canGoBack = computed(() => this.previous.value !== undefined && !this.conversation.messages.length)

  /** The answer under way, and the request that it waits for. */
  private running?: {abort: AbortController; requestId?: string}
  private restoring?: Promise<void>

  /** @param name under which it is kept */
  constructor(private readonly name: string) {}

  /** Brings back the last conversation, as soon as somebody looks for it, and keeps what follows. */
  restore(): Promise<void> {
    this.restoring ??= keepConversation(this.name, this.conversation, () => this.isAnswering.value)
    return this.restoring
  }

  /** Begins anew. The conversation before can be taken up again until the new one has a message. */
  startAgain() {
    const {conversation} = this
    this.stop()
    this.failure.value = undefined
    if (conversation.messages.length) this.previous.value = {...conversation}
    Object.assign(conversation, fresh(conversation.access))
  }

  goBack() {
    Object.assign(this.conversation, this.previous.value)
    this.previous.value = undefined
  }

  // ------------------------------------------------------------------------------ talking

  stop() {
    const {abort, requestId} = this.running ?? {}
    abort?.abort()
    if (!requestId) return
    aiApi.cancel(requestId).catch(() => {})
    askBackend("cancelTool", requestId).catch(() => {})
  }

  /** Asks what the user has written; the answer, and the steps that lead to it, follow in the conversation. */
  async ask() {
    const {text, attachments, selection} = this.draft
    const question = {text: text.trim(), attachments, ...(selection && {selection})}
    Object.assign(this.draft, emptyDraft())
    this.previous.value = undefined
    this.conversation.messages.push({role: "user", ...question})
    await this.answerLast()
  }

  /** Asks the last question again. */
  async retry() {
    const {messages} = this.conversation
    const last = messages.findLastIndex(({role}) => role === "user")
    if (last < 0) return
    messages.splice(last + 1)
    await this.answerLast()
  }

  private async answerLast() {
    const choice = model.value
    if (this.isAnswering.value || !choice) return
    const abort = new AbortController()
    const {messages} = this.conversation
    this.failure.value = undefined
    this.running = {abort}
    this.isAnswering.value = true
    desktopExperienceApi.companionActivity("thinking-start").catch(() => {})
    try {
      await this.answer(choice, abort)
    } catch (error) {
      dropEmptyAnswer(messages)
      if (abort.signal.aborted) noteStop(messages)
      else this.failure.value = explainFailure(error, textsFor(locale))
      // Its price may be another one by now.
      if (choice.account) void refreshModels()
    } finally {
      this.running = undefined
      this.isAnswering.value = false
      desktopExperienceApi.companionActivity("thinking-end").catch(() => {})
    }
  }

  private beginAnswer(): AnswerMessage {
    const {messages} = this.conversation
    messages.push({role: "assistant", text: "", reasoning: "", calls: []})
    return messages.at(-1) as AnswerMessage
  }

  /** What the assistant may do for this conversation; nothing when it only chats. */
  private toolScope(): ToolScope | undefined {
    const {conversation} = this
    if (conversation.access === "chat") return undefined
    conversation.folder ||= workspaceRoot()
    if (!conversation.folder) throw new Error(textsFor(locale).openFolderFirst)
    if (this.isElsewhere.value) return undefined
    return {
      permission: conversation.access === "propose" ? "workspace-write" : "read-only",
      workspaceRoot: conversation.folder,
    }
  }

  private async answer(choice: ModelChoice, abort: AbortController) {
    const {conversation} = this
    const {messages} = conversation
    // To read a long conversation takes much longer while changes in it are followed.
    const written = toRaw(messages)
    const begin = () => {
      abort.signal.throwIfAborted()
      const requestId = crypto.randomUUID()
      this.running = {abort, requestId}
      return requestId
    }
    if (choice.account) {
      const question = {
        requestId: begin(),
        conversationId: conversation.id,
        messages: sentHistory(written, false, accountLimits),
      }
      return askAccountModel(question, choice.account, this.beginAnswer(), abort.signal)
    }
    const scope = this.toolScope()
    const tools = scope && (await listTools(scope, abort.signal))
    const system = {role: "system", content: instructions(scope ? conversation.access : "chat", locale)}
    for (let step = 0; step < MOST_STEPS; step++) {
      const requestId = begin()
      const history = [system, ...sentHistory(written, Boolean(tools))]
      const said = this.beginAnswer()
      await askModel(requestId, {messages: history, tools}, choice.provider!, said)
      if (!scope || !said.calls.length) return
      for (const call of said.calls) {
        const result = await callTool(call, scope, requestId, abort.signal)
        messages.push({role: "tool", callId: call.id, name: call.name, ...result})
      }
    }
    throw new Error(textsFor(locale).tooManySteps)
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

// ------------------------------------------------------------------------------ the window's two talks

/** Beside the notes. */
export const windowTalk = new Talk("")
/** With the pet, which begins a new one whenever it is asked. */
export const petTalk = new Talk("pet")

const key: InjectionKey<Talk> = Symbol("talk")

/** Tells the views within a component which talk they show. */
export const provideTalk = (talk: Talk) => provide(key, talk)
export const useTalk = () => inject(key)!
