/*
 * Measures how much more work an answer costs a window that holds a long conversation. talkIn
 * prepares a page once and returns a function that asks one question and answers the milliseconds
 * the page was busy; compare gets one such function for the long conversation and one for a second
 * window.
 */
import {compare, Took} from "../../testing/bench"
import {startModel} from "../../testing/stand-in-model"
import {startWorkbench} from "../../testing/workbench"

const calls = Array.from({length: 4}, (_, index) => ({
  id: `${index}`,
  name: "folivant_list_files",
  arguments: "",
}))
const turn = [
  {role: "user", text: "And then?", attachments: []},
  {role: "assistant", text: "Let me **see**.", reasoning: "Hm.", calls},
  ...calls.map(({id, name}) => ({role: "tool", callId: id, name, result: "[]", isFailed: false})),
]
/**
 * A turn is a question, an answer and four results, so 400 of them make 2,400 messages.
 */
const messages = Array(400).fill(turn).flat()
const talk = {id: "long", access: "read", folder: "", messages}
const answer = Array.from({length: 200}, (_, index) => `word-${index}`).join(" ")

const model = await startModel({reply: () => ({content: answer})})
const workbench = await startWorkbench({
  ...model,
  stored: {...model.stored, "plugin-data/assistant/conversation.json": talk},
})

/** Answers how long a window is busy with an answer. */
async function talkIn(page: typeof workbench.page) {
  await page.getByRole("tab", {name: "AI"}).click()
  await page.locator(".assistant-choices").getByRole("combobox", {name: "Model"}).waitFor()
  const field = page.getByRole("textbox", {name: "Write a message"})
  const session = await page.context().newCDPSession(page)
  await session.send("Performance.enable")
  const busyTime = async () => {
    const {metrics} = await session.send("Performance.getMetrics")
    // TaskDuration adds up seconds, so one answer's share is the difference of two readings, here
    // in milliseconds.
    return metrics.find(({name}) => name === "TaskDuration")!.value * 1000
  }
  return async () => {
    const before = await busyTime()
    await field.fill("Go on")
    await field.press("Enter")
    // The list is idle before the question as well: without waiting for the busy state first, the
    // next wait could end at once.
    await page.locator(".assistant-list[aria-busy=true]").waitFor()
    await page.locator(".assistant-list[aria-busy=false]").waitFor()
    return new Took((await busyTime()) - before)
  }
}

try {
  // The first window that asks goes on with the stored conversation.
  const ours = await talkIn(workbench.page)
  await workbench.page.locator(".assistant-steps").first().waitFor()
  const bare = await talkIn(await workbench.openWindow(workbench.notes))
  await compare({
    name: "an answer after 2,400 messages, against one of the first",
    ours,
    bare,
    limit: 3,
    rounds: 7,
  })
} finally {
  model.stop()
  await workbench.dispose()
}
