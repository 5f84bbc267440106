import type {ModelRequest} from "../../../packages/core/channels/ai"
import {aiApi} from "../host"
import type {AnswerMessage} from "./messages"

interface Delta {
  content?: string | null
  reasoning_content?: string
  reasoning?: string
  tool_calls?: {index: number; id?: string; function?: {name?: string; arguments?: string}}[]
}

function addDelta(answer: AnswerMessage, {content, reasoning_content, reasoning, tool_calls}: Delta) {
  answer.text += content ?? ""
  answer.reasoning += reasoning_content ?? reasoning ?? ""
  for (const {index, id, function: called} of tool_calls ?? []) {
    answer.calls[index] ??= {id: "", name: "", arguments: ""}
    const call = answer.calls[index]
    if (id) call.id = id
    call.name += called?.name ?? ""
    call.arguments += called?.arguments ?? ""
  }
}

/** Reads an event of the stream: what its "data:" lines hold. */
function readEvent(text: string, answer: AnswerMessage) {
  const data = text
    .split("\n")
    .filter(line => line.startsWith("data:"))
    .map(line => line.slice("data:".length))
    .join("\n")
    .trim()
  if (!data || data === "[DONE]") return
  const delta = JSON.parse(data).choices?.[0]?.delta
  if (delta) addDelta(answer, delta)
}

/** Asks a model and fills in its answer word by word. */
export async function askModel(
  requestId: string,
  request: ModelRequest,
  options: {providerId: string; model: string},
  answer: AnswerMessage,
) {
  const stop = aiApi.onModelStream(frame => {
    if (frame.id !== requestId || frame.type !== "data") return
    for (const event of frame.text.split("\n\n")) readEvent(event, answer)
  })
  try {
    await aiApi.modelRequest(requestId, {...request, stream: true}, options)
  } finally {
    stop()
  }
}
