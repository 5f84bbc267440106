import * as ai from "../../../packages/core/channels/ai"
import {ask, getBridge, requester, subscriber} from "../bridge"

/** Keeps what the host reads; messages of plugins may carry more. */
const plainMessage = ({role, content, attachments}: ai.ChatMessage): ai.ChatMessage =>
  attachments?.length
    ? {
        role,
        content,
        attachments: attachments.map(({name, mimeType, dataUrl}) => ({name, mimeType, dataUrl})),
      }
    : {role, content}

/** The AI providers that the user configured. Every answer and piece of an answer carries its request id. */
export const aiApi = {
  modelRequest: requester(ai.modelRequest),
  onModelStream: subscriber(ai.modelStream),
  providerCredentials: requester(ai.providerCredentials),
  providers: requester(ai.providers),
  saveProvider: requester(ai.saveProvider),
  deleteProvider: requester(ai.deleteProvider),
  settings: requester(ai.settings),
  saveSettings: requester(ai.saveSettings),
  chat: async (requestId: string, messages: ai.ChatMessage[], options?: ai.ChatOptions) =>
    ask(getBridge(), ai.chat, requestId, messages.map(plainMessage), options),
  onDelta: subscriber(ai.delta),
  cancel: requester(ai.cancel),
}
