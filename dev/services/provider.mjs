// Plays a provider of AI models in the chat-completions form: it repeats what it is told, word by word, and calls a
// tool when it is asked to ("use folivant_workspace {}").
const wait = milliseconds => new Promise(resolve => setTimeout(resolve, milliseconds))

const textOf = content =>
  typeof content === "string" ? content : (content ?? []).map(part => part.text ?? `[${part.type}]`).join(" ")

function replyTo({messages, tools = []}) {
  const last = messages.at(-1)
  if (last.role === "tool") return {content: `The tool says:\n\n\`\`\`json\n${textOf(last.content)}\n\`\`\``}
  const call = /\buse (\w+)(?:\s+(\{[\s\S]*\}))?/.exec(textOf(last.content))
  if (call && tools.some(tool => tool.function.name === call[1]))
    return {
      content: null,
      tool_calls: [
        {
          id: `call-${messages.length}`,
          type: "function",
          function: {name: call[1], arguments: call[2] ?? "{}"},
        },
      ],
    }
  return {reasoning_content: "I repeat what I was told.", content: `You said: ${textOf(last.content)}`}
}

/** Answers requests to `/provider/v1/chat/completions`; the only right key is "secret". */
export async function handleProvider(request, response) {
  if (!request.url.startsWith("/provider/v1/chat/completions")) return false
  let text = ""
  for await (const chunk of request) text += chunk
  const body = JSON.parse(text)
  const {authorization} = request.headers
  if (authorization !== "Bearer secret") {
    response.writeHead(401, {"content-type": "application/json"})
    const message = `Incorrect API key provided: ${authorization?.slice(7) ?? "none"}`
    response.end(JSON.stringify({error: {code: "invalid_api_key", message}}))
    return true
  }
  const message = {role: "assistant", ...replyTo(body)}
  const finish_reason = message.tool_calls ? "tool_calls" : "stop"
  if (!body.stream) {
    response.writeHead(200, {"content-type": "application/json"})
    response.end(JSON.stringify({id: "1", choices: [{index: 0, message, finish_reason}]}))
    return true
  }
  response.writeHead(200, {"content-type": "text/event-stream"})
  const send = (delta, reason = null) =>
    response.write(
      `data: ${JSON.stringify({id: "1", choices: [{index: 0, delta, finish_reason: reason}]})}\n\n`,
    )
  if (message.reasoning_content) send({reasoning_content: message.reasoning_content})
  for (const piece of message.content?.match(/\S+\s*/g) ?? []) {
    if (response.destroyed) return true
    send({content: piece})
    await wait(30)
  }
  const calls = message.tool_calls?.map((call, index) => ({...call, index}))
  send(calls ? {tool_calls: calls} : {}, finish_reason)
  response.end("data: [DONE]\n\n")
  return true
}
