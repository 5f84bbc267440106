import type {Page} from "playwright-core"
import {expect, it, onTestFinished} from "vitest"
import {echo, type ProviderRequest} from "../../dev/services/provider.mjs"
import {startModel} from "../../testing/stand-in-model"
import {startWorkbench, type Workbench} from "../../testing/workbench"

let workbench: Workbench
let asked: ProviderRequest[] = []

async function start(files: Record<string, string>, models = ["echo"], stored = {}, more = {}) {
  asked = []
  const reply = (body: ProviderRequest) => {
    asked.push(body)
    // A promise that never settles keeps the answer open. The request is noted before, so a test
    // can still see that it arrived.
    return JSON.stringify(body.messages.at(-1)).includes("answer never")
      ? new Promise<never>(() => {})
      : echo(body)
  }
  const model = await startModel({reply}, models)
  // Registered before the workbench starts, so the model is stopped even when that start fails.
  onTestFinished(model.stop)
  // Later spreads win: `stored` can replace what the model stores, and `more` any option.
  workbench = await startWorkbench({...model, files, stored: {...model.stored, ...stored}, ...more})
  return talkIn(workbench.page)
}

async function talkIn(page: Page) {
  await page.getByRole("tab", {name: "AI"}).click()
  const field = page.getByRole("textbox", {name: "Write a message"})
  const list = page.locator(".assistant-list")
  // Matches only while the list isn't busy, so waiting for it means waiting for the end of an
  // answer.
  const idle = page.locator(".assistant-list[aria-busy=false]")
  const begin = async (text: string) => {
    await field.fill(text)
    await field.press("Enter")
  }
  return {
    page,
    list,
    begin,
    idle: () => idle.waitFor(),
    /** Asks something new, and waits until the answer holds a text. */
    async say(text: string, expected: string) {
      await begin(text)
      // Looks only behind the question, or "hello again" would be found in the question itself.
      // Joining with the text restores it where the answer repeats it.
      const answer = async () => (await list.innerText()).split(text).slice(1).join(text)
      await expect.poll(answer, {message: text}).toContain(expected)
      // The expected text can appear while the answer is still coming, and the next question must
      // not start before its end.
      await idle.waitFor()
    },
    press: (name: string) => page.getByRole("button", {name}).click(),
  }
}

it("goes on after whatever has ended an answer", async () => {
  const {say, begin, idle, press, page} = await start({"a.md": "# One\n", "b.md": "needle\n"}, [
    "no-index",
    "index-0",
    "parts",
  ])
  const calls = (count: number) => Array(count).fill("use folivant_list_files {}").join(" ")
  const choose = async (model: string) => {
    await page.getByRole("combobox", {name: "Model"}).click()
    await page.getByRole("option", {name: model}).click()
  }
  for (const model of ["no-index", "index-0"]) {
    await choose(model)
    await say(`use folivant_workspace {} ${calls(2)}`, "The tool says")
    // One workspace call and two listings must come back as three results of their own, at the end
    // of the request.
    expect(asked.at(-1)!.messages.slice(-3)).toMatchObject([{role: "tool"}, {role: "tool"}, {role: "tool"}])
  }
  await say(calls(40), "The tool says")
  // So many that the user can stop it in the midst, however busy the machine is.
  await begin(calls(400))
  // Counted from zero, so this is the 51st. The answers before asked for 2 + 2 + 40 = 44 listings,
  // so at one line for each it belongs to the running answer.
  await page.getByText("Lists the files").nth(50).waitFor()
  await press("Stop")
  await idle()
  await say("hello", "You said:")
  // All of these share one conversation, so each command also shows that the talk goes on after
  // the failure before it.
  for (const [command, sentence] of [
    ["answer 401", "doesn't accept the API key"],
    ["answer 402", "no credit left"],
    ["answer 404", "doesn't know this model"],
    ["answer 429", "is busy"],
    ["answer page", "has trouble"],
    ["answer website", "Check your connection and the base URL"],
    ["break off", "broke off"],
    ["refuse", "refuses"],
    ["cut off", "reached the model's limit"],
    ["say nothing", "said nothing"],
  ] as const)
    await say(command, sentence)
  await choose("parts")
  await say("hello again", "hello again")
})

it("is there again after a restart, each in its own window, and stays beside the notes that it opens", async () => {
  const first = await start({"a.md": "", "sub/b.md": "needle\n"})
  const second = await talkIn(await workbench.openWindow(workbench.path("sub")))
  await first.say("see [the note](sub/b.md)", "You said: see the note")
  await second.say("second window", "You said: second window")
  await first.list.getByRole("link", {name: "the note"}).click()
  await first.page.locator(".tab.active[data-tab-path$='/sub/b.md']").waitFor()
  expect(await first.list.isVisible()).toBe(true)
  const field = first.page.getByRole("textbox", {name: "Write a message"})
  await field.fill("half a question")
  // Goes to another side tab and back, which must not lose the unsent text.
  for (const name of ["Outline", "AI"]) await first.page.getByRole("tab", {name}).click()
  expect(await field.inputValue()).toBe("half a question")
  await second.begin("answer never")
  // Nothing will be answered, so the request's arrival is the sign that the question is under way
  // before the workbench quits.
  await expect.poll(() => asked.at(-1)!.messages.at(-1)).toMatchObject({content: "answer never"})

  await workbench.quit()
  await workbench.start()
  const pages = await workbench.application.until(
    () => workbench.windows().length === 2 && workbench.windows(),
  )
  const talks = await Promise.all(pages.map(talkIn))
  // The windows may come back in either order, so their texts are sorted: "second" stands before
  // "see".
  await expect
    .poll(async () => (await Promise.all(talks.map(({list}) => list.innerText()))).sort())
    .toEqual([
      expect.stringMatching(/^second window.*second window\s+answer never$/s),
      expect.stringMatching(/^see .*the note$/s),
    ])
})

it("says when a conversation is about another folder, and begins a new one without losing it", async () => {
  const messages = [
    {role: "user", text: "old question", attachments: []},
    {role: "assistant", text: "old answer", reasoning: "", calls: []},
  ]
  // Stored under the name without a window in it, which the backend's `load` renames for the first
  // window that asks.
  const old = {id: "old", access: "read", folder: "/home/ann/Diary", messages}
  const {page, list, say, press} = await start({"a.md": ""}, ["echo"], {
    "plugin-data/assistant/conversation.json": old,
  })
  await list.getByText("old answer").waitFor()
  const notice = page.getByText("about the folder “Diary”")
  await say("go on", "You said: go on")
  // While the conversation is about another folder, the model is offered no tools. The last step
  // shows that a new conversation has them again.
  expect(asked.at(-1)).not.toHaveProperty("tools")
  expect(await notice.isVisible()).toBe(true)
  // Looked for within the status region, so that a button of the same name elsewhere doesn't
  // count.
  const startAgain = () => page.getByRole("status").getByRole("button", {name: "New conversation"}).click()
  await startAgain()
  await notice.waitFor({state: "detached"})
  await press("Back to the last conversation")
  await list.getByText("old answer").waitFor()
  await startAgain()
  await say("use folivant_list_files", "The tool says")
})

it("asks for a provider in the preferences, with mouse and keys", async () => {
  const {page} = await start({})
  // Raises the same event as `openPluginPreferences`, with the plugin's id as its detail.
  await page.evaluate(() =>
    dispatchEvent(new CustomEvent("folivant:open-plugin-preferences", {detail: "assistant"})),
  )
  await page.getByRole("button", {name: "Add provider"}).click()
  await page.keyboard.press("Enter") // its address is still missing
  // The reason stands below, out of view.
  const reason = page.locator(".assistant-provider [role=alert]")
  await reason.waitFor()
  const isInView = () =>
    reason.evaluate(element => {
      // The topmost element at a point just inside the corner must be the reason itself. Scrolled
      // out of view or covered, it would not be found there.
      const {x, y} = element.getBoundingClientRect()
      return document.elementFromPoint(x + 5, y + 5) === element
    })
  await expect.poll(isInView).toBe(true)

  // The list of another framework's copy gets the keys, and Escape closes it alone.
  const proxy = page.getByRole("combobox", {name: "Proxy", includeHidden: true})
  // Waits until the option itself has the focus, so that the next key can't be pressed too early.
  const untilAt = (name: string) => page.getByRole("option", {name}).and(page.locator(":focus")).waitFor()
  await proxy.click()
  await untilAt("System settings")
  await page.keyboard.press("Escape")
  await page.getByRole("listbox").waitFor({state: "detached"})
  // Had Escape closed the preferences along with the list, there would be no field left to press.
  await proxy.press("Enter")
  await untilAt("System settings")
  await page.keyboard.press("ArrowDown")
  await untilAt("No proxy")
  await page.keyboard.press("Enter")
  await expect.poll(() => proxy.innerText()).toBe("No proxy")
})

it("tells what has become of the edits that it proposed", async () => {
  const {page, list, say} = await start({"a.md": "one\n\ntwo\n\nthree\n"})
  await workbench.open("a.md")
  await page.getByRole("combobox", {name: "Access"}).click()
  await page.getByRole("option", {name: "Proposes edits"}).click()
  const use = async (tool: string, args: object = {}) => {
    await say(`use folivant_${tool} ${JSON.stringify(args)}`, "The tool says")
    // The tool's result went back to the model as the last message of the latest request, so it
    // can be read from there.
    return JSON.parse(asked.at(-1)!.messages.at(-1)!.content as string)
  }
  const {documentId, revision: baseRevision} = (await use("workspace")).activeEditor
  const {blocks} = await use("list_blocks", {documentId})
  const edits = blocks.map(({id}: {id: string}) => ({type: "replaceBlock", blockId: id, markdown: "new"}))
  await use("review_changes", {documentId, baseRevision, edits})
  await list.getByText("Proposes edits in the note: 3 waiting in the note").waitFor()
  // Typing at the end changes the block "three", so its edit is gone and two remain. That is why
  // the file later holds "threex" beside two "new".
  await workbench.goToEnd()
  await page.keyboard.type("x")
  await list.getByText("1 gone, since you changed that text, 2 waiting").waitFor()
  await page.getByRole("button", {name: "Accept all"}).first().click()
  await list.getByText("2 accepted, 1 gone").waitFor()
  await workbench.holds("a.md", "new\n\nnew\n\nthreex\n")
  await workbench.goToEnd()
  // One undo takes back both accepted edits, which then count as rejected.
  await page.keyboard.press("Control+z")
  await list.getByText("2 rejected, 1 gone").waitFor()
})

it.runIf(process.platform === "linux")("talks with the pet's user apart from the window's talk", async () => {
  const plugins = ["assistant", "control-board"]
  const {page, list, say} = await start(
    {"a.md": ""},
    ["echo"],
    {},
    {
      settings: {"plugins.installed": plugins, "plugins.enabled": plugins},
      // The pet asks whether there is a screen; nothing is shown on it here.
      environment: {DISPLAY: ":4096"},
    },
  )
  await workbench.open("a.md")
  await say("in the window", "You said: in the window")
  await page.getByRole("button", {name: "Control board"}).click()
  await page.getByRole("switch", {name: "Pet on the desktop"}).first().click()
  const pet = await workbench.application.page("companion/index.html")
  await pet.locator("[data-panel=conversation]").click()
  // The conversation opens as a further page of the application, apart from the pet's own.
  const panel = await workbench.application.page("about:blank")
  await panel.getByRole("textbox", {name: "Write a message"}).fill("to the pet")
  await panel.keyboard.press("Enter")
  await panel.getByText("You said: to the pet").waitFor()
  await page.locator(".tab", {hasText: "a.md"}).click()
  await page.getByRole("tab", {name: "AI"}).click()
  // The end is anchored, so a message from the pet's talk added below would fail; the s flag lets
  // the dot cross line breaks.
  await expect.poll(() => list.innerText()).toMatch(/^in the window.*You said: in the window$/s)
})
