/*
 * Checks what sentHistory makes of a stored talk. Random talks go through refusalOf, which stands
 * in for a strict service, and must come out without a refusal. Fixed talks then pin down how
 * stopped calls are filled in, and which steps and attachments are left out first.
 */
import {expect, it} from "vitest"
import {refusalOf} from "../../../dev/services/strict.mjs"
import {providerLimits, sentHistory} from "./history"
import type {AnswerMessage, Message, ToolCall} from "./messages"

/**
 * Each size gives one attachment. Its data URL is 22 characters longer than the size, so 100
 * counts as 122 against the limit.
 */
const question = (text: string, ...sizes: number[]): Message => ({
  role: "user",
  text,
  attachments: sizes.map((size, index) => ({
    name: `${text}-${index}.png`,
    mimeType: "image/png",
    dataUrl: `data:image/png;base64,${"A".repeat(size)}`,
  })),
})
/**
 * Without returnsReasoning the reasoning would be dropped before it reaches a request.
 */
const answer = (text: string, ...calls: ToolCall[]): AnswerMessage => ({
  role: "assistant",
  text,
  reasoning: "why",
  returnsReasoning: true,
  calls,
})
const call = (id: string, args = "{}", name = "folivant_list_files"): ToolCall => ({
  id,
  name,
  arguments: args,
})
const result = (callId: string, text = "done"): Message => ({
  role: "tool",
  callId,
  name: "x",
  result: text,
  isFailed: false,
})
const tools = [{type: "function"}]
/**
 * Puts a system message in front, as the conversation does, and names tools only when the history
 * was made with them.
 */
const refused = (messages: object[], hasTools: boolean) =>
  refusalOf({
    model: "m",
    messages: [{role: "system", content: "Help."}, ...messages],
    ...(hasTools && {tools}),
  })

/** A talk as it may be stored: stopped, broken off and gone on with at any moment. */
function randomTalk(random: (limit: number) => number): Message[] {
  const talk: Message[] = []
  for (let turn = random(12); turn >= 0; turn--) {
    talk.push(
      question(`question ${turn}`, ...Array.from({length: random(4) ? 0 : random(8)}, () => random(90))),
    )
    // Mostly up to three steps, now and then up to 23, so that the limits come into play.
    for (let step = random(5) ? random(4) : random(24); step > 0; step--) {
      // Up to 69 calls exceed the 32 that one answer may hold and must be split. Empty and
      // repeated ids need replacing, as do half-written arguments and names with a dot.
      const calls = Array.from({length: random(9) ? 1 + random(4) : random(70)}, (_, index) =>
        call(
          ["", "same", `call-${index}`][random(3)]!,
          ["{}", '{"a": "', "", "[]"][random(4)],
          ["", "a.b", "read"][random(3)],
        ),
      )
      talk.push(answer(["", "Let me see.", " "][random(3)]!, ...calls))
      const isStopped = !random(6)
      // A stop leaves anything from none to all of the results behind.
      const done = isStopped ? calls.slice(0, random(calls.length + 1)) : calls
      for (const {id} of done) talk.push(result(id, "x".repeat(random(5) ? random(900) : random(9000))))
      if (isStopped) break
    }
    if (random(3)) talk.push(answer(["An answer.", "", "Half an"][random(3)]!))
  }
  // The model can only go on from a question or a result, so a talk must not end with an answer.
  if (talk.at(-1)!.role === "assistant") talk.push(question("last"))
  return talk
}

it("is one that strict services take, however the talk went", () => {
  let seed = 4711
  // A fixed seed gives the same talks on every run, so a failing round can be repeated. The lower
  // bound of 1 avoids a remainder by zero, which would be NaN.
  const random = (limit: number) => {
    seed = (seed * 48271) % 2147483647
    return seed % Math.max(1, Math.floor(limit))
  }
  // Low enough to be reached: three pictures of up to 111 characters can already exceed 250.
  const limits = {messages: 150, characters: 50_000, attached: 250}
  for (let round = 0; round < 400; round++) {
    const talk = randomTalk(random)
    const lastQuestion = talk.findLast(({role}) => role === "user") as {text: string}
    for (const hasTools of [true, false]) {
      // Without tools the results are left out, so a talk that ends with one could end with the
      // assistant's words.
      if (!hasTools && talk.at(-1)!.role !== "user") continue
      const sent = sentHistory(talk, hasTools, limits)
      expect(refused(sent, hasTools), `talk ${round}`).toBeUndefined()
      expect(sent.length).toBeLessThanOrEqual(providerLimits.messages + 1)
      // Searched as JSON because the content is a plain string or, with attachments, a list of
      // parts.
      const texts = JSON.stringify(sent.filter(({role}) => role === "user").at(-1))
      expect(texts).toContain(lastQuestion.text)
    }
  }
})

it("keeps the calls of a stopped answer, and says that they were stopped", () => {
  // The second call has neither whole arguments nor a result: it is sent with an empty object and
  // a note in place of the result. An assistant message then separates the results from the next
  // question.
  const talk = [question("a"), answer("", call("1"), call("2", '{"half": ')), result("1"), question("b")]
  expect(sentHistory(talk, true)).toMatchObject([
    {role: "user", content: "a"},
    {role: "assistant", content: null, tool_calls: [{id: "1"}, {id: "2", function: {arguments: "{}"}}]},
    {role: "tool", tool_call_id: "1", content: "done"},
    {role: "tool", tool_call_id: "2", content: expect.stringContaining("stopped")},
    {role: "assistant"},
    {role: "user", content: "b"},
  ])
  // The answer has no text, so without its calls nothing stands between the two questions and they
  // become one.
  expect(sentHistory(talk, false)).toEqual([{role: "user", content: "a\n\nb"}])
})

it("leaves out the oldest steps of a long answer, never its question", () => {
  const steps = Array.from({length: 24}, (_, step) => {
    const ids = Array.from({length: 10}, (_, index) => `${step}-${index}`)
    return [answer("", ...ids.map(id => call(id))), ...ids.map(id => result(id))]
  })
  // Each step takes 11 messages, one for the calls and ten for the results. With the question, 13
  // steps make 144 messages; a 14th would make 155, over the limit of 150.
  const sent = sentHistory([question("old"), answer("yes"), question("now"), ...steps.flat()], true)
  expect(sent[0]).toEqual({role: "user", content: "now"})
  expect(sent.length).toBeGreaterThan(100)
  expect(sent.length).toBeLessThanOrEqual(providerLimits.messages)
  expect(sent.at(-1)).toMatchObject({tool_call_id: "23-9"})
})

it("leaves out the oldest attachments first, and none of the question", () => {
  const talk = [
    question("a", 100, 100),
    answer("yes"),
    question("b", 100, 100),
    answer("yes"),
    question("c", 100, 100, 100),
  ]
  // Gives the number of attachments, not counting the text part, or the text itself where none is
  // left.
  const parts = (messages: object[]) =>
    (messages as {role: string; content: unknown}[])
      .filter(({role}) => role === "user")
      .map(({content}) => (Array.isArray(content) ? content.length - 1 : content))
  // Six are kept, counted from the newest: three of c, two of b, and one of a.
  expect(parts(sentHistory(talk, false))).toEqual([1, 2, 3])
  // Questions that nobody has answered are sent together.
  expect(
    parts(sentHistory([question("a", 100, 100, 100, 100), question("b", 100, 100, 100)], false)),
  ).toEqual([6])
  // Every picture is larger than this limit, yet the newest question keeps its three. The older
  // ones name what they lost.
  const few = {...providerLimits, attached: 10}
  expect(parts(sentHistory(talk, false, few))).toEqual([
    "a\n\n(No longer attached: a-0.png, a-1.png)",
    "b\n\n(No longer attached: b-0.png, b-1.png)",
    3,
  ])
})
