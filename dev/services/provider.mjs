// Plays a provider of AI models in the chat-completions form, as strict as the strictest of them. It repeats what it is
// told, word by word, calls tools when it is asked to ("use folivant_workspace {} use folivant_list_files {}"), and
// fails as real ones do: "answer 429", "answer page", "answer website", "break off", "refuse", "cut off", "say nothing".
// The models "no-index" and "index-0" number their calls as some services do; "parts" sends lists in place of texts.
import {refusalOf} from "./strict.mjs"

const wait = milliseconds => new Promise(resolve => setTimeout(resolve, milliseconds))

const textOf = content =>
  typeof content === "string" ? content : (content ?? []).map(part => part.text ?? `[${part.type}]`).join(" ")

export const models = ["echo", "no-index", "index-0", "parts"]

/** The JSON object at the start of a text. */
function leadingObject(text) {
  for (let end = text.indexOf("}"); end >= 0; end = text.indexOf("}", end + 1)) {
    try {
      return JSON.stringify(JSON.parse(text.slice(0, end + 1)))
    } catch {
      // A brace inside of it.
    }
  }
  return "{}"
}

/** What the model says to a conversation: its text, its calls, and how its answer ends. */
export function echo({messages, tools = []}) {
  const last = messages.at(-1)
  const text = textOf(last.content)
  if (last.role === "tool") return {content: `The tool says:\n\n\`\`\`json\n${text}\n\`\`\``}
  const asked = [...text.matchAll(/\buse (\w+)\s*/g)].filter(([, name]) =>
    tools.some(tool => tool.function.name === name),
  )
  if (asked.length)
    return {
      calls: asked.map(({0: {length}, 1: name, index}) => ({
        name,
        arguments: leadingObject(text.slice(index + length)),
      })),
    }
  // What was asked before and never answered stands above.
  const command = text.split("\n\n").at(-1)
  const status = /^answer (\d{3})/.exec(command)?.[1]
  if (status) return {status: Number(status)}
  const ways = {
    "answer page": "page",
    "answer website": "website",
    "break off": "broken",
    refuse: "refusal",
    "cut off": "length",
    "say nothing": "nothing",
  }
  const way = Object.keys(ways).find(start => command.startsWith(start))
  return {
    ...(way && {end: ways[way]}),
    reasoning: "I repeat what I was told.",
    content: way === "say nothing" || way === "refuse" ? "" : `You said: ${text}`,
  }
}

const messages = {
  401: "Incorrect API key provided",
  402: "Insufficient balance",
  404: "The model does not exist",
}

function sendJson(response, status, body) {
  response.writeHead(status, {"content-type": "application/json"})
  response.end(JSON.stringify(body))
}

function sendError(response, status, message = messages[status] ?? "Try again later") {
  sendJson(response, status, {error: {code: status, type: "error", message}})
}

const page = "<!doctype html><style>body{color:red}</style><h1>502 Bad Gateway</h1><p>nginx</p>"

/** How the services number the pieces of an answer's calls. */
const numbered = {
  echo: index => ({index}),
  "no-index": () => ({}),
  "index-0": () => ({index: 0}),
}

const textPart = text => ({type: "text", text})

async function stream(response, {model}, {content = "", reasoning, calls = [], end}, pause) {
  response.writeHead(200, {"content-type": "text/event-stream"})
  const send = (delta, reason = null) =>
    response.write(
      `data: ${JSON.stringify({id: "1", choices: [{index: 0, delta, finish_reason: reason}]})}\n\n`,
    )
  const isInParts = model === "parts"
  if (reasoning)
    send(
      isInParts
        ? {content: [{type: "thinking", thinking: [textPart(reasoning)]}]}
        : {reasoning_content: reasoning},
    )
  for (const piece of content.match(/\S+\s*/g) ?? []) {
    if (response.destroyed) return
    send({content: isInParts ? [textPart(piece)] : piece})
    await wait(pause)
  }
  const number = numbered[model] ?? numbered.echo
  for (const [index, call] of calls.entries()) {
    if (response.destroyed) return
    const half = Math.ceil(call.arguments.length / 2)
    const id = call.id ?? `call-${Math.random().toString(36).slice(2)}`
    send({
      tool_calls: [
        {
          ...number(index),
          id,
          type: "function",
          function: {name: call.name, arguments: call.arguments.slice(0, half)},
        },
      ],
    })
    await wait(pause)
    send({tool_calls: [{...number(index), function: {arguments: call.arguments.slice(half)}}]})
  }
  if (end === "broken") return response.destroy()
  if (end === "refusal") send({refusal: "I can't help with that."})
  const reasons = {length: "length", refusal: "content_filter"}
  send({}, calls.length ? "tool_calls" : (reasons[end] ?? "stop"))
  response.end("data: [DONE]\n\n")
}

/**
 * Answers requests to a chat-completions interface.
 * @param key the only right one; none means that every one is
 * @param onRefusal hears why a request isn't one that strict services take
 * @param reply what the model says; by default it repeats what it is told
 * @param pause milliseconds between two words
 */
export async function answerChat(
  request,
  response,
  {key, reply = echo, pause = 30, onRefusal = () => {}} = {},
) {
  let text = ""
  for await (const chunk of request) text += chunk
  const body = JSON.parse(text)
  if (key && request.headers.authorization !== `Bearer ${key}`) return sendError(response, 401)
  const refusal = refusalOf(body)
  if (refusal) {
    onRefusal(refusal)
    return sendError(response, 400, refusal)
  }
  const said = await reply(body)
  if (said.status) return sendError(response, said.status)
  if (said.end === "page" || said.end === "website") {
    response.writeHead(said.end === "page" ? 502 : 200, {"content-type": "text/html"})
    return response.end(page)
  }
  if (body.stream) return stream(response, body, said, pause)
  const tool_calls = said.calls?.map((call, index) => ({
    id: `call-${index}`,
    type: "function",
    function: call,
  }))
  const message = {role: "assistant", content: said.content ?? null, ...(tool_calls && {tool_calls})}
  sendJson(response, 200, {
    id: "1",
    choices: [{index: 0, message, finish_reason: tool_calls ? "tool_calls" : "stop"}],
  })
}

/** Answers requests to `/provider/v1/chat/completions`, whose key is "secret". */
export async function handleProvider(request, response) {
  if (!request.url.startsWith("/provider/v1/chat/completions")) return false
  await answerChat(request, response, {key: "secret"})
  return true
}
