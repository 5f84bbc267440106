/*
 * Runs a talk between a scripted model and a simulated user in real windows, then compares the
 * files on disk with what should be in them. The model's side, act, reads from each request what
 * earlier tools returned and picks its next step; the user's side writes words and decides on
 * proposals. Every word and every edit carries a numbered mark, and the sets typed and accepted
 * hold the marks that checkNotes expects. Both sides draw from one seeded sequence, so the order
 * of the draws depends on timing, and a failure prints the latest acts as well.
 */
import type {Page} from "playwright-core"
import {expect, it, onTestFinished} from "vitest"
import type {ProviderReply, ProviderRequest} from "../../dev/services/provider.mjs"
import {startModel} from "../../testing/stand-in-model"
import {startWorkbench, type Workbench} from "../../testing/workbench"

// A model that uses every tool as it likes, and a user who writes, accepts, stops it and starts the application again.
// In the end, each note holds what the user has typed and accepted, and nothing else. Longer talks by hand:
//   SEED=7 MINUTES=60 npm test -- plugins/assistant/long-talk.test.ts

const {SEED = "4711", MINUTES = "0"} = process.env
const time = Number(MINUTES) * 60_000
const FEWEST_ROUNDS = 3

let seed = Number(SEED)
const random = (limit: number) => {
  // The product stays far below 2^53, so it is exact. From 4711 the first step gives 227404681,
  // for which random(60) answers 1. A seed of 0 would stay 0 for good.
  seed = (seed * 48271) % 2147483647
  return seed % limit
}
const oneOf = <Value>(values: readonly Value[]) => values[random(values.length)]!

const NOTES = 500
/**
 * Odd notes get Windows line ends and even ones plain ones, which checkNotes relies on. The
 * remainder makes note 499 link back to note 0, so each link has a target.
 */
const noteText = (number: number) =>
  [
    `# Note ${number}`,
    `- milk ${number}\n- eggs ${number}`,
    `Call Ann about ${number}.`,
    `| a | b |\n| - | - |\n| ${number} | x |`,
    `See [the next one](note-${(number + 1) % NOTES}.md).`,
    "",
  ]
    .join("\n\n")
    .replaceAll("\n", number % 2 ? "\r\n" : "\n")

// ------------------------------------------------------------------------------ the model

/** What the results of tools have told it. */
interface Facts {
  documentId: string
  revision: number
  files: string[]
  blocks: {id: string; markdown?: string}[]
  ranges: string[]
  proposals: string[]
}

/**
 * Goes through all results of the request from the oldest to the latest, so the latest document
 * and blocks win while files, ranges and proposals pile up. The "?" entries keep each list filled:
 * a tool can be called before anything is known, with an id that fits nothing.
 */
function factsIn({messages}: ProviderRequest): Facts {
  const facts: Facts = {
    documentId: "?",
    revision: 0,
    files: ["?"],
    blocks: [{id: "?"}],
    ranges: ["?"],
    proposals: ["?"],
  }
  for (const {role, content} of messages) {
    if (role !== "tool") continue
    // biome-ignore lint/suspicious/noExplicitAny: each tool answers something else
    let result: Record<string, any>
    try {
      result = JSON.parse(content as string) ?? {}
    } catch {
      continue // a failure in words
    }
    // Tools put the document's id and revision at different depths; the result itself is the last
    // resort.
    const info = result.activeEditor ?? result.editor ?? result
    // Another note has other blocks.
    if (info.documentId && info.documentId !== facts.documentId) facts.blocks = [{id: "?"}]
    if (info.revision !== undefined)
      Object.assign(facts, {documentId: info.documentId, revision: info.revision})
    for (const {id} of result.documents ?? result.files ?? []) facts.files.push(id)
    if (result.blocks?.length) facts.blocks = result.blocks
    if (result.rangeId) facts.ranges.push(result.rangeId)
    if (result.proposalId) facts.proposals.push(result.proposalId)
  }
  return facts
}

let proposed = 0

/**
 * Each edit takes a new number, so a mark found in a note belongs to exactly one proposal.
 */
function editFor({blocks, ranges}: Facts) {
  const mark = `PROPOSED${++proposed}X`
  const {id: blockId, markdown} = oneOf(blocks)
  // A block is replaced only if it is a single line without a pipe, and its text is kept: "Call
  // Ann about 7." becomes "Call Ann about 7. PROPOSED3X". Lists and tables get their mark before
  // or after them, so that removing the marks gives back the first text.
  if (markdown && !/[|\n]/.test(markdown))
    return {type: "replaceBlock", blockId, markdown: `${markdown} ${mark}`}
  if (!random(4)) return {type: "insertAtCursor", cursorId: ranges.at(-1)!, text: mark}
  return {type: oneOf(["insertBefore", "insertAfter"]), blockId, markdown: mark}
}

function argumentsFor(name: string, facts: Facts): object {
  const {documentId, revision: baseRevision} = facts
  const here = {documentId}
  const blockId = oneOf(facts.blocks).id
  const line = 1 + random(6)
  const place = {line, column: 1}
  const arguments_: Record<string, () => object> = {
    workspace: () => ({}),
    list_files: () => ({limit: 1 + random(100), offset: random(NOTES)}),
    list_documents: () => ({limit: 1 + random(100), offset: random(NOTES)}),
    read_document: () => ({fileId: facts.files.at(-1 - random(facts.files.length))}),
    open_document: () => ({fileId: facts.files.at(-1 - random(facts.files.length))}),
    search_workspace: () => ({query: `Ann about ${random(NOTES)}`}),
    read_text_range: () => ({...here, baseRevision, start: place, end: place}),
    get_review_status: () => ({...here, proposalId: facts.proposals.at(-1)}),
    read_range: () => ({...here, startBlockId: blockId}),
    read_section: () => ({...here, headingBlockId: facts.blocks[0]!.id}),
    search_document: () => ({...here, query: "a"}),
    preview_changes: () => ({...here, baseRevision, edits: [editFor(facts)]}),
    review_changes: () => ({...here, baseRevision, edits: [editFor(facts)]}),
    reveal_block: () => ({...here, blockId}),
    validate_markdown: () => ({...here, markdown: "# x"}),
    validate_diagram: () => ({
      ...here,
      language: "plantuml",
      source: "@startuml\n!include https://x.org\n@enduml",
    }),
  }
  // A tool without an entry, such as list_blocks, gets the document's id alone.
  return (arguments_[name] ?? (() => here))()
}

const used = new Set<string>()

function act(body: ProviderRequest): ProviderReply {
  const tools = (body.tools ?? []).map(tool => tool.function.name)
  // Of 60 draws, 0 and 1 answer an error status, 2 to 6 an answer that ends badly, and the rest go
  // on below.
  const fate = random(60)
  if (fate < 2) return {status: oneOf([429, 500, 402, 401])}
  if (fate < 7)
    return {
      content: "Half an answer",
      end: oneOf(["page", "broken", "refusal", "length", "nothing"] as const),
    }
  const hasProposed = String(body.messages.at(-1)!.content).includes("pending_review")
  // Without tools there is nothing left but words. After a proposal the model ends its answer
  // three times in four, otherwise once in nine.
  if (!tools.length || (hasProposed ? random(4) : !random(9)))
    return {content: `**Done** with [the note](note-${random(NOTES)}.md).`, reasoning: "So."}
  const facts = factsIn(body)
  // First it finds its way, then it does what comes to its mind.
  const order = [
    "workspace",
    "list_documents",
    "open_document",
    "list_blocks",
    "read_range",
    "review_changes",
  ]
  const question = body.messages.findLastIndex(({role}) => role === "user")
  const steps = body.messages.slice(question).filter(({role}) => role === "tool").length
  // Seven times in eight the next tool follows the order by the number of results since the
  // question: after 7 results it is order[1], list_documents. From 40 results on, the choice is
  // left to chance.
  const next = random(8) && steps < 40 ? order[steps % order.length]! : ""
  // Mostly one to three calls at once, but one time in nine up to 40.
  const names = next
    ? [`folivant_${next}`]
    : Array.from({length: 1 + random(random(9) ? 3 : 40)}, () => oneOf(tools))
  for (const name of names) used.add(name)
  // All calls of an answer are built from the same facts, so none of them knows what the one
  // before has changed.
  const calls = names.map(name => ({
    name,
    arguments: JSON.stringify(argumentsFor(name.replace("folivant_", ""), facts)),
  }))
  return {content: random(2) ? "Let me see." : "", reasoning: "Hm.", calls}
}

// ------------------------------------------------------------------------------ the user

let workbench: Workbench
const refusals: string[] = []
/** What the user did, and when: who reads of a failure wants to know. */
const acts: string[] = []
/**
 * The slice leaves minutes, seconds and milliseconds, as in "34:56.789".
 */
const noteAct = (act: string) => acts.push(`${new Date().toISOString().slice(14, 23)} ${act}`)
const latestActs = () => `the latest acts:\n${acts.slice(-200).join("\n")}\n`
const typed = new Set<string>()
const accepted = new Set<string>()

async function showAssistant(page: Page) {
  // Once for each page, as a name can't be exposed twice on the same one, and before the user's
  // first click.
  await followAnswers(page)
  await page.getByRole("tab", {name: "AI"}).click()
  await page.locator(".assistant-choices").getByRole("combobox", {name: "Model"}).waitFor()
  const access = page.getByRole("combobox", {name: "Access"})
  if ((await access.innerText()) === "Proposes edits") return
  await access.click()
  await page.getByRole("option", {name: "Proposes edits"}).click()
}

/** The note in front, and what has the keyboard. */
const placeIn = (page: Page) =>
  page.evaluate(() => {
    const {activeElement} = document
    const note = document.querySelector(".tab.active")?.getAttribute("data-tab-path")?.split("/").at(-1)
    return `${note}, ${activeElement?.className || activeElement?.localName}`
  })

/** Writes a word at the end of the note in front, if it can be written in. */
async function write(page: Page) {
  const text = page.locator(".markdown-wysiwyg .cm-content[contenteditable=true] >> visible=true").first()
  if (!(await text.isVisible())) return
  // The size goes up only once a word shows, and words are written one after another, so an
  // attempt given up before typing leaves its number to the next.
  const word = `typed${typed.size}y`
  const line = text.locator("> .cm-line >> visible=true").first()
  // The assistant may put another note in front in that moment.
  const isThere = await line.click({timeout: 5000}).then(
    () => true,
    () => false,
  )
  if (!isThere) return
  noteAct(`clicks for ${word} in ${await placeIn(page)}`)
  await page.keyboard.press("Control+End")
  // Who thinks in the middle of a word goes on with it, though the assistant may have opened another note meanwhile.
  await page.keyboard.type(" typed")
  noteAct(`writes ${word} in ${await placeIn(page)}`)
  // One time in three the user pauses within the word, which leaves the editor time to save or
  // change beneath it.
  if (!random(3)) await page.waitForTimeout(1200)
  await page.keyboard.type(word.slice("typed".length))
  // Nobody writes on before the word shows, in whichever note that is.
  await page.locator(".markdown-wysiwyg .cm-content >> visible=true", {hasText: word}).first().waitFor()
  noteAct(`sees ${word} in ${await placeIn(page)}`)
  typed.add(word)
}

/** Notes what the user accepts with the mouse when the click arrives: whoever made it may no longer wait for it. */
async function followAnswers(page: Page) {
  await page.exposeFunction("clicked", (action: string, pointer: string, card: string) => {
    noteAct(`${action} by ${pointer || "key"}: ${card.replaceAll(/\s+/g, " ")}`)
    // Clicks by key are noted among the acts but don't count as accepted, since their pointer type
    // isn't "mouse".
    if (action === "accept" && pointer === "mouse")
      for (const mark of card.match(/PROPOSED\d+X/g) ?? []) accepted.add(mark)
  })
  await page.evaluate(() => {
    const {clicked} = window as unknown as {clicked(...click: string[]): void}
    const note = ({target, pointerType}: PointerEvent) => {
      const card = (target as Element).closest(".qz-review-widget")
      const {action} = (target as Element).closest<HTMLElement>("[data-action]")?.dataset ?? {}
      if (card) clicked(action ?? "nothing", pointerType, card.textContent ?? "")
    }
    // Capturing at the window reads the card's text before the card's own handlers run, which may
    // remove it.
    addEventListener("click", note, {capture: true})
  })
}

/** Accepts or rejects the first proposal that shows, unless it has gone again. */
async function decide(page: Page) {
  const card = page.locator(".qz-review-widget >> visible=true").first()
  if (!(await card.isVisible())) return
  // Accepts three times in four. A click that comes too late is no failure, and nothing is
  // recorded here: the listener in the page does that.
  await card
    .locator(`[data-action="${random(4) ? "accept" : "reject"}"]`)
    .click({timeout: 2000})
    .catch(() => {})
}

async function ask(page: Page, question: string) {
  const field = page.getByRole("textbox", {name: "Write a message"})
  await field.fill(question)
  await field.press("Enter")
  // checkAnswer looks for the answer behind this text, so the question has to show before anything
  // else happens.
  await page.locator(".assistant-question", {hasText: question}).waitFor()
}

/** Stops an answer, unless it has ended by itself. */
const stop = (page: Page, timeout = 500) =>
  page
    .getByRole("button", {name: "Stop"})
    .click({timeout})
    .catch(() => {})

async function checkAnswer(page: Page, question: string) {
  const idle = page.locator(".assistant-list[aria-busy=false]")
  // Some answers take two dozen steps. A user would stop them, too.
  await idle.waitFor({timeout: 60_000}).catch(() => stop(page, 10_000))
  await idle.waitFor()
  // Takes what follows the last place where the question stands, so earlier answers can't pass for
  // this one.
  const said = async () => (await page.locator(".assistant-list").innerText()).split(question).at(-1)!.trim()
  await expect.poll(said, {message: question}).not.toBe("")
  // A service's error has to show as words for the user, without the raw request or status.
  expect(await said()).not.toMatch(/Request:|HTTP \d/)
}

/**
 * Expects the application to have quit, so that the files hold all that it still had to write.
 */
async function checkNotes() {
  // Line ends and blank lines count as one break, because a block put in and taken out again
  // leaves blank lines: "a\r\n\r\nb" and "a\nb" are the same here.
  const plain = (text: string) => text.replace(/\r?\n(?:[ \t]*\r?\n)*/g, "\n").trim()
  const found: string[] = []
  for (let number = 0; number < NOTES; number++) {
    const text = await workbench.read(`note-${number}.md`)
    found.push(...(text.match(/PROPOSED\d+X|typed\d+y/g) ?? []))
    // Takes the space before a mark along, as both the typed words and the replaced blocks put one
    // there.
    const own = text.replace(/ ?(?:PROPOSED\d+X|typed\d+y)/g, "")
    expect(plain(own), `note ${number}: ${text}\n${latestActs()}`).toBe(plain(noteText(number)))
    // With the Windows line ends gone, any line feed that is left was written in the wrong style.
    if (number % 2) expect(text.replaceAll("\r\n", ""), `line ends of note ${number}`).not.toContain("\n")
  }
  // Sorted lists rather than sets: a mark that is missing, stands twice or was never accepted
  // makes them differ.
  expect(found.sort(), latestActs()).toEqual([...typed, ...accepted].sort())
}

it("leaves every note as the user wants it", {timeout: time + 360_000}, async () => {
  const model = await startModel({reply: act, onRefusal: refusal => refusals.push(refusal)}, [
    "echo",
    "no-index",
    "index-0",
  ])
  onTestFinished(model.stop)
  const files = Object.fromEntries(
    Array.from({length: NOTES}, (_, number) => [`note-${number}.md`, noteText(number)]),
  )
  workbench = await startWorkbench({...model, files})
  await workbench.openWindow(workbench.notes)
  for (const page of workbench.windows()) await showAssistant(page)

  const end = Date.now() + time
  let round = 0
  // With MINUTES at 0 the end has already come, and the loop still does its three rounds.
  for (; round < FEWEST_ROUNDS || Date.now() < end; round++) {
    const pages = workbench.windows()
    // The round and the window make each question unique in its list, and the full stop keeps
    // window 1 from matching window 10.
    const question = (index: number) => `question ${round} of window ${index}.`
    for (const [index, page] of pages.entries()) await ask(page, question(index))
    // Between 0 and 11 acts, three in four of them decisions, while the answers are still coming
    // in.
    for (let act = random(12); act > 0; act--) await oneOf([write, decide, decide, decide])(oneOf(pages))
    if (!random(3)) await stop(oneOf(pages))
    // One round in five quits in the middle of things. Its answers may be cut off, so they aren't
    // checked, but the notes must be right at once.
    if (!random(5)) {
      await workbench.quit()
      await checkNotes()
      await workbench.start()
      await workbench.application.until(() => workbench.windows().length === pages.length)
      // The pages are new after a start, so each needs its listener and its access setting looked
      // at again.
      for (const page of workbench.windows()) await showAssistant(page)
      continue
    }
    for (const [index, page] of pages.entries()) await checkAnswer(page, question(index))
    for (const page of pages) await decide(page)
  }
  await workbench.quit()
  await checkNotes()
  expect(refusals).toEqual([])
  console.log(
    `${round} rounds, ${typed.size} words, ${accepted.size} of ${proposed} edits, ${used.size} tools`,
  )
})
