import type {ModelRequest} from "../../../packages/core/channels/ai"
import {aiApi} from "../host"
import type {AnswerMessage, ToolCall} from "./messages"

interface CallDelta {
  index?: number
  id?: string
  function?: {name?: string; arguments?: unknown}
}

/** Some services send a list of texts and thoughts in place of a text. */
type Content = string | null | {text?: string; thinking?: Content}[]

interface Delta {
  content?: Content
  refusal?: string | null
  reasoning_content?: string | null
  reasoning?: string | null
  tool_calls?: CallDelta[]
}

const textOf = (content: Content | undefined): string =>
  Array.isArray(content) ? content.map(({text = ""}) => text).join("") : (content ?? "")

const thoughtsIn = (content: Content | undefined) =>
  Array.isArray(content) ? content.map(({thinking}) => textOf(thinking)).join("") : ""

/** Puts an answer together from the pieces in which a service sends it. */
class AnswerReader {
  /** The call that was last begun under a number. */
  private readonly numbered = new Map<number, ToolCall>()

  constructor(private readonly answer: AnswerMessage) {}

  /** The call that a piece belongs to. Some services number no calls, or all of them alike: then their ids tell. */
  private callOf({index, id, function: called}: CallDelta): ToolCall {
    const {calls} = this.answer
    const known = id
      ? calls.find(call => call.id === id)
      : index === undefined
        ? called?.name
          ? undefined
          : calls.at(-1)
        : this.numbered.get(index)
    if (known) return known
    calls.push({id: id || crypto.randomUUID(), name: "", arguments: ""})
    const begun = calls.at(-1)!
    if (index !== undefined) this.numbered.set(index, begun)
    return begun
  }

  private addCall(delta: CallDelta) {
    const call = this.callOf(delta)
    const {name, arguments: piece} = delta.function ?? {}
    // Some services repeat the name with every piece.
    if (name && name !== call.name) call.name += name
    if (piece) call.arguments += typeof piece === "string" ? piece : JSON.stringify(piece)
  }

  private add({content, refusal, reasoning_content, reasoning, tool_calls}: Delta) {
    const {answer} = this
    answer.text += textOf(content) || (refusal ?? "")
    if (refusal) answer.end = "refused"
    answer.reasoning += reasoning_content ?? reasoning ?? thoughtsIn(content)
    if (reasoning_content) answer.returnsReasoning = true
    for (const call of tool_calls ?? []) this.addCall(call)
  }

  /** Reads an event of the stream: what its "data:" lines hold. */
  read(event: string) {
    const data = event
      .split("\n")
      .filter(line => line.startsWith("data:"))
      .map(line => line.slice("data:".length))
      .join("\n")
      .trim()
    if (!data || data === "[DONE]") return
    const [choice] = JSON.parse(data).choices ?? []
    if (choice?.delta) this.add(choice.delta)
    if (choice?.finish_reason === "length") this.answer.end = "limit"
    if (choice?.finish_reason === "content_filter") this.answer.end = "refused"
  }
}

/** Asks a model and fills in its answer word by word. */
export async function askModel(
  requestId: string,
  request: ModelRequest,
  options: {providerId: string; model: string},
  answer: AnswerMessage,
) {
  const reader = new AnswerReader(answer)
  const stop = aiApi.onModelStream(frame => {
    if (frame.id !== requestId || frame.type !== "data") return
    for (const event of frame.text.split("\n\n")) reader.read(event)
  })
  try {
    await aiApi.modelRequest(requestId, {...request, stream: true}, options)
  } finally {
    stop()
  }
  if (!answer.text.trim() && !answer.calls.length) answer.end ??= "empty"
}
