/*
 * Runs askAccountModel against a stubbed host that answers from a queue: the first reply goes to
 * the start of the chat, the other three to the reads that follow. Two failed reads in a row stay
 * below the limit of ten, so polling goes on.
 */
import {expect, it, onTestFinished, vi} from "vitest"

it("waits on for an answer that is paid for while the connection fails", async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const replies = [
    {status: "running"},
    new Error("fetch failed"),
    new Error("fetch failed"),
    {status: "succeeded", message: {content: "Here it is"}},
  ]
  const request = vi.fn(async (_plugin: string, _method: string) => {
    const reply = replies.shift()
    if (reply instanceof Error) throw reply
    return reply
  })
  // Set before the import, so code that runs while the modules load already finds the stub.
  vi.stubGlobal("FolivantPluginHost", {desktop: {pluginBackendApi: {request}}})
  const {askAccountModel} = await import("./account-chat")
  const question = {requestId: "r", conversationId: "c", messages: []}
  const model = {accountId: "ann", provider: "p", model: "m", price: 1, longest: 100}
  const answer = {role: "assistant" as const, text: "", reasoning: "", calls: []}
  const asked = askAccountModel(question, model, answer, new AbortController().signal)
  // Must come before awaiting the answer: each of the three pauses waits on the faked clock, which
  // moves only here.
  await vi.runAllTimersAsync()
  await asked
  expect(answer.text).toBe("Here it is")
  // A second start would be paid for again; failed reads may only lead to more reads.
  expect(request.mock.calls.filter(([, method]) => method === "startAccountChat")).toHaveLength(1)
})
