/*
 * Drives the control board in a running workbench and checks what reaches the files on disk. The
 * tests share one `workbench` variable that the path helpers read, so it has to be started before
 * they are called. Two tests follow a single window: through files made on first input and a
 * change of day, and through a conflict with an outside write. The last one mixes two windows,
 * outside writes, a deletion and a kill, and counts numbered entries to find what was lost or
 * doubled.
 */
import {existsSync, readFileSync, rmSync, writeFileSync} from "node:fs"
import {readFile, writeFile} from "node:fs/promises"
import {join} from "node:path"
import type {Page} from "playwright-core"
import {expect, it} from "vitest"
import {eventually} from "../../testing/eventually"
import {expectReports} from "../../testing/page-reports"
import {startWorkbench, type Workbench} from "../../testing/workbench"

let workbench: Workbench

const fileOf = (name: string) => join(workbench.home, "Documents/Folivant", name)
/**
 * Throws while there is no file, so callers retry it or ask `existsSync` first.
 */
const agenda = () => readFileSync(fileOf("Agenda.md"), "utf8")

async function openBoard(page: Page) {
  await page.getByRole("button", {name: "Control board"}).click()
  await page.locator(".quick-note .cm-content").first().waitFor()
}

/** Types on at once, as people do. */
async function addTasks(page: Page, ...tasks: string[]) {
  await page.getByPlaceholder("New task").click()
  for (const task of tasks) {
    await page.keyboard.type(task)
    await page.keyboard.press("Enter")
  }
}

/**
 * Puts the clock of the page ahead, not that of this process. Calls add up, since each wraps the
 * `Date` that it finds: two calls with 24 make 48 hours.
 */
const moveClock = (page: Page, hours: number) =>
  page.evaluate(ms => {
    const {now} = Date
    const Original = Date
    globalThis.Date = class extends Original {
      constructor(...args: []) {
        // Only a date made without arguments means the present; one made from given values must
        // stay as it is.
        super(...((args.length ? args : [now() + ms]) as []))
      }
      static override now = () => now() + ms
    } as DateConstructor
  }, hours * 3600_000)

it("saves by itself, makes its files with the first letter, and knows what day it is", async () => {
  workbench = await startWorkbench({
    files: {"sub/plan.md": ""},
    settings: {"editor.preferences": {autoSave: false}},
  })
  const {page} = workbench
  await openBoard(page)
  expect(existsSync(fileOf("Quick note.md"))).toBe(false)
  const tomorrow = new Date(Date.now() + 24 * 3600_000)
  // Months count from 0 and the parts need two digits: 5 January 2027 becomes `2027-01-05`.
  const day = [tomorrow.getFullYear(), tomorrow.getMonth() + 1, tomorrow.getDate()]
    .map(part => String(part).padStart(2, "0"))
    .join("-")
  const tasks = ["**First**", "second", `${day} tomorrow`]
  await addTasks(page, ...tasks)
  await eventually(() => expect(agenda()).toBe(tasks.map(task => `- [ ] ${task}\n`).join("")))
  const shown = () => page.locator(".agenda li").allInnerTexts()
  // The third task is dated tomorrow, so it is in the file but not yet in the list.
  expect(await shown()).toEqual(["First", "second"])
  await page.getByRole("status").filter({hasText: "Noted for"}).waitFor()
  await moveClock(page, 24)
  await page.locator(".agenda li", {hasText: "tomorrow"}).waitFor()

  await page.locator(".quick-note .cm-content").first().click()
  await page.keyboard.type("thought")
  await eventually(async () => expect(await readFile(fileOf("Quick note.md"), "utf8")).toBe("thought"))
  // It lies outside of the workspace, whose notes it can name.
  await page.keyboard.type(" [[pl")
  await page.getByRole("option", {name: "plan.md"}).click()
  await page.keyboard.type(" ")
  await page.locator('.quick-note [data-wiki-path="/sub/plan.md"][data-wiki-status=resolved]').waitFor()

  await page.getByRole("button", {name: "Open the note"}).click()
  await page.locator(".tab.active", {hasText: "Agenda.md"}).waitFor()
})

it("tells of a quick note that was changed elsewhere as of any note", async () => {
  expectReports(/^The quick note isn't saved Error: Document changed on disk/)
  workbench = await startWorkbench({settings: {"editor.preferences": {autoSaveInterval: 3600}}})
  const {page} = workbench
  await openBoard(page)
  await page.locator(".quick-note .cm-content").first().click()
  await page.keyboard.type("thought")
  // The typed word must still be unsaved here, or there would be no two versions to compare.
  writeFileSync(fileOf("Quick note.md"), "elsewhere")
  await page.getByRole("button", {name: "Compare versions"}).click()
  await page.locator(".comparison .cm-merge-a", {hasText: "elsewhere"}).waitFor()
  await page.getByRole("button", {name: "Overwrite disk"}).click()
  await eventually(async () => expect(await readFile(fileOf("Quick note.md"), "utf8")).toBe("thought"))
})

/** How long the session below goes on: `BOARD_ROUNDS=60` takes about an hour. */
const rounds = Number(process.env.BOARD_ROUNDS ?? 1)

// Entries pile up over the rounds, so later rounds also check what earlier ones wrote. The time
// allowed grows with the number of rounds.
it("loses nothing between two windows, other programs and kills", {timeout: 120_000 * rounds}, async () => {
  workbench = await startWorkbench({settings: {"editor.preferences": {autoSave: false}}})
  const tasks: string[] = []
  const words: string[] = []
  let count = 0
  // One counter serves all kinds, so no entry comes twice: `task1`, `task2`, `elsewhere3`. The
  // full stop added to them keeps `task1.` from being found in `task12.`.
  const next = (kind: string) => `${kind}${++count}`
  const has = (name: string, all: string[]) =>
    eventually(async () => {
      // A missing file counts as empty: that satisfies an empty list, and is tried again for
      // others.
      const text = await readFile(fileOf(name), "utf8").catch(() => "")
      // Splitting at an entry gives two parts when it is there once, one when it is lost and three
      // when it is doubled. The entries at fault show up in the failure.
      expect(all.filter(entry => text.split(entry).length !== 2)).toEqual([])
    })

  for (let round = 0; round < rounds; round++) {
    const windows = [workbench.page, await workbench.openWindow(workbench.notes)]
    for (const page of windows) await openBoard(page)
    for (let step = 0; step < 12; step++) {
      const page = windows[Math.floor(Math.random() * 2)]!
      const path = fileOf("Agenda.md")
      if (step % 3 === 1) {
        const task = next("elsewhere")
        tasks.push(`${task}.`)
        writeFileSync(path, `- [ ] ${task}.\n${existsSync(path) ? agenda() : ""}`)
      }
      // The earlier tasks stay in `tasks`, so the file must come back with them and not just with
      // the new ones.
      if (step === 6) rmSync(path)
      if (step === 8) await moveClock(page, 24)
      const added = [next("task"), next("task")].map(task => `${task}.`)
      tasks.push(...added)
      await addTasks(page, ...added)
      if (step % 4 === 3) {
        // The write below replaces the file with what it has just read, so the words must be on
        // disk before it.
        await has("Quick note.md", words)
        const path = fileOf("Quick note.md")
        if (existsSync(path)) {
          // Goes to the front of the list because it goes to the front of the file, where
          // `Control+Home` looks for it.
          words.unshift(`${next("elsewhere")}.`)
          writeFileSync(path, `${words[0]}\n\n${readFileSync(path, "utf8")}`)
        }
        const note = page.locator(".quick-note .cm-content").first()
        await note.click()
        // Only what is in view stands in the page.
        const shows = (key: string, word = "") =>
          eventually(async () => {
            await page.keyboard.press(key)
            expect(await note.innerText()).toContain(word)
          })
        await shows("Control+Home", words[0])
        // Leaves the cursor at the end, where the next word is typed.
        await shows("Control+End", words.at(-1))
        const word = `${next("word")}.`
        words.push(word)
        await page.keyboard.type(` ${word}`)
        await has("Quick note.md", words)
      }
    }
    await has("Agenda.md", tasks)
    expect(await windows[0]!.locator(".agenda [role=alert]").count()).toBe(0)

    // Leaves the application no chance to save on its way out: what is found afterwards was on
    // disk before. Hence the check of the tasks comes first.
    workbench.application.process.kill("SIGKILL")
    const settings = join(workbench.application.userData, "appConfig/settings.json")
    const stored = JSON.parse(await readFile(settings, "utf8"))
    // Changes while the application is down, and takes effect with the next start. The first round
    // runs with `false`, the second with `true`, and so on in turn.
    stored["editor.preferences"].autoSave = round % 2 === 0
    await writeFile(settings, JSON.stringify(stored))
    await workbench.start()
    await openBoard(workbench.page)
    await has("Agenda.md", tasks)
    await has("Quick note.md", words)
    // The next round opens its second window itself.
    for (const window of workbench.windows()) if (window !== workbench.page) await window.close()
    if (rounds > 1) console.log(`Round ${round + 1}: ${tasks.length} tasks, ${words.length} words`)
  }
})
