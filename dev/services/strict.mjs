// What strict services of the chat-completions form refuse. Each rule is one that some real service has.
const fields = {
  system: ["role", "content"],
  user: ["role", "content"],
  assistant: ["role", "content", "reasoning_content", "tool_calls"],
  tool: ["role", "content", "tool_call_id"],
}

/**
 * Answers the first name, in the object's own order, that isn't among the known ones, or undefined
 * if all are known.
 */
const unknownField = (value, known) => Object.keys(value).find(name => !known.includes(name))

/**
 * JSON has no undefined, so that result stands only for text that can't be parsed.
 */
function parse(text) {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/**
 * Arrays and null are also of type "object" and have to be ruled out by hand: call arguments of
 * "[]" or "null" are refused.
 */
const isObject = value => typeof value === "object" && value !== null && !Array.isArray(value)

/**
 * Answers a complaint for a bad part and something falsy for a good one, so that badContent can
 * pick the first complaint with find(Boolean).
 */
function badPart(part) {
  if (part.type === "text") return !part.text && "an empty text"
  if (part.type === "image_url")
    return !part.image_url?.url?.startsWith("data:image/") && "an unknown picture"
  // Any other type ends up here too, so an unknown type gets the same complaint as a file without
  // a name or data.
  return !(part.type === "file" && part.file?.filename && part.file.file_data) && "an unknown part"
}

/**
 * Null passes only for an assistant message that brings calls; for other roles it falls through to
 * the last line and is refused. Blank text such as "  " counts as no content, even beside calls.
 */
function badContent({role, content, tool_calls}) {
  if (role === "assistant" && content === null) return !tool_calls && "no content"
  if (Array.isArray(content)) return !content.length ? "no content" : content.map(badPart).find(Boolean)
  return (typeof content !== "string" || !content.trim()) && "no content"
}

function badCalls(calls, tools) {
  if (!Array.isArray(calls) || !calls.length) return "an empty list of calls"
  if (!tools) return "calls without tools"
  // A set drops repeated ids, so it is smaller than the list as soon as two calls share one.
  if (new Set(calls.map(({id}) => id)).size < calls.length) return "two calls of one id"
  for (const {id, type, function: called, ...more} of calls) {
    // The rest object collects fields other than the three expected ones; a single one is enough
    // to refuse the call.
    if (!id || type !== "function" || Object.keys(more).length) return "a malformed call"
    if (!/^[\w-]{1,64}$/.test(called?.name ?? "")) return "a call without a name"
    // Arguments are JSON in a string: '{"a":1}' passes, while '[1]' and broken JSON don't.
    if (!isObject(parse(called.arguments))) return `arguments that are no object: ${called.arguments}`
  }
}

/** Why a service refuses the body of a request; nothing when it takes it. */
export function refusalOf(body) {
  const stray = unknownField(body, ["model", "temperature", "stream", "messages", "tools", "tool_choice"])
  if (stray) return `Unrecognized request argument: ${stray}`
  const {messages, tools} = body
  if (!messages?.length) return "'messages' is empty"
  // With questions at 0 and 3, reasoning_content at 1 is old and refused, but at 4 it is accepted.
  // Without a question this is -1, and no message counts as old.
  const lastQuestion = messages.findLastIndex(({role}) => role === "user")
  // The ids of calls that still lack a result, oldest first. Results must come in the order of the
  // calls: after calls a and b, the result of b is refused until that of a has come.
  let waiting = []
  let before = "start"
  for (const [index, message] of messages.entries()) {
    const at = `'messages.${index}'`
    const {role, tool_calls} = message
    if (!Object.hasOwn(fields, role)) return `${at} has an unknown role`
    const unknown = unknownField(message, fields[role])
    if (unknown) return `${at}: additional properties are not allowed ('${unknown}')`
    // Compared with undefined and not just tested, so that a null or empty value still reaches
    // badCalls and is refused there.
    const bad = badContent(message) || (tool_calls !== undefined && badCalls(tool_calls, tools))
    if (bad) return `${at} has ${bad}`
    // Thoughts belong to the answer that is under way.
    if (message.reasoning_content !== undefined && index < lastQuestion)
      return `${at} has old reasoning_content`
    if (role === "tool") {
      const [next] = waiting
      if (next !== message.tool_call_id) return `${at}: no call ${message.tool_call_id} waits for a result`
      waiting.shift()
    } else {
      if (waiting.length) return `${at}: the call ${waiting[0]} must be followed by its result`
      // Lists which role may stand before each one. A system message can only be the first, and a
      // question can't follow a question or a tool result. Tool messages need no entry, since the
      // waiting calls decide about them.
      const allowed = {system: ["start"], user: ["start", "system", "assistant"], assistant: ["user", "tool"]}
      if (!allowed[role].includes(before)) return `${at}: '${role}' can't follow '${before}'`
    }
    waiting = [...waiting, ...(tool_calls ?? []).map(({id}) => id)]
    before = role
  }
  // The loop notices an open call only when another message follows, so calls left at the very end
  // are caught here.
  if (waiting.length) return `The call ${waiting[0]} has no result`
  if (before === "assistant" || before === "system") return "The last message must be a question or a result"
}
