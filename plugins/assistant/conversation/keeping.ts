import {toRaw, watch} from "vue"
import {createTurns} from "../../../packages/core"
import {askBackend, windowApi} from "../host"
import type {Conversation, ConversationChange, Message} from "./messages"

/** Milliseconds of an answer that may be lost. */
const LONGEST_UNSAVED = 5000

/**
 * Keeps a conversation for the next start. Each window has its own.
 * @param name tells it from others of the window
 * @param isGrowing whether its last message is still being written
 * @returns resolves when the last one is back
 */
export function keepConversation(
  name: string,
  conversation: Conversation,
  isGrowing: () => boolean,
): Promise<void> {
  const window = name + windowApi.getWindowId()
  /** The messages that are kept and won't change any more. */
  let kept: Message[] = []
  let saving: ReturnType<typeof setTimeout> | undefined
  const inTurn = createTurns()

  const restored = askBackend<Conversation | null>("load", window)
    .then(stored => {
      if (!stored || conversation.messages.length) return
      Object.assign(conversation, stored)
      kept = [...stored.messages]
    })
    .catch(error => console.warn("The last conversation can't be read", error))

  async function save() {
    saving = undefined
    await restored
    const {messages, ...rest} = toRaw(conversation)
    // An empty one doesn't take the place of the one before.
    if (!messages.length) return
    const changed = messages.findIndex((message, index) => message !== kept[index])
    const from = changed < 0 ? messages.length : changed
    const change: ConversationChange = {...rest, from, messages: messages.slice(from)}
    kept = messages.slice(0, messages.length - Number(isGrowing()))
    await askBackend("save", {window, change}).catch(error => {
      kept = []
      console.warn("The conversation isn't saved", error)
    })
  }

  /** Changes with every word; cheap to ask for while an answer streams in. */
  function progress(): string {
    const {id, access, messages} = conversation
    const last = messages.at(-1)
    const length = last?.role === "assistant" ? last.text.length + last.reasoning.length : 0
    return [id, access, messages.length, length, isGrowing()].join()
  }
  watch(progress, () => {
    // An answer that takes long is kept as far as it has come.
    if (isGrowing()) saving ??= setTimeout(inTurn, LONGEST_UNSAVED, save)
    else {
      clearTimeout(saving)
      void inTurn(save)
    }
  })
  // A question is the user's own work.
  watch(
    () => conversation.messages.findLastIndex(({role}) => role === "user"),
    () => void inTurn(save),
  )
  return restored
}
