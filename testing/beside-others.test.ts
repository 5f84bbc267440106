// Somebody writes into three notes in two windows while other programs change the same files. Every word that is typed
// occurs once, and names the paragraph that it belongs to. Longer runs by hand:
//   SEED=7 MINUTES=60 npm test -- testing/beside-others.test.ts
import {readFileSync, renameSync, rmSync, writeFileSync} from "node:fs"
import {setTimeout as sleep} from "node:timers/promises"
import type {Page} from "playwright-core"
import {expect, it} from "vitest"
import {startWorkbench, type Workbench} from "./workbench"

const {SEED = "1", MINUTES = "0.5"} = process.env
const time = Number(MINUTES) * 60_000

let seed = Number(SEED)
const random = (limit: number) => (seed = (seed * 48271) % 2147483647) % limit
const pick = <Item>(items: readonly Item[]) => items[random(items.length)]!

const notes = ["a", "b", "c"]
const paragraphs = [1, 2, 3, 4, 5, 6]
const write = (note: string) =>
  `---\ndate: 0\n---\n\n# Note ${note}\n\n${paragraphs.map(number => `Paragraph ${note}${number} stands here.`).join("\n\n")}\n`

/** The lines of a note that have text, as its page shows them. */
const asShown = (text: string) =>
  text
    .replace(/^---\n.*?\n---\n/s, "")
    .replace(/^# /gm, "")
    .split("\n")
    .filter(Boolean)
    .join("\n")

/** What other programs do to a text. None of them touches the words of a paragraph. */
const changes: Record<string, (text: string) => string> = {
  "sets the date": text => text.replace(/date: \d+/, `date: ${random(1e6)}`),
  "reformats headings": text =>
    text.replace(/^# .*/m, heading => pick([heading.toUpperCase(), heading.toLowerCase()])),
  "reformats each paragraph": text =>
    text.replace(/^Paragraph|^PARAGRAPH/gm, pick(["Paragraph", "PARAGRAPH"])),
  "adds lines at the top": text =>
    text.replace("\n\n# ", `\n\nadded ${random(1e6)}\n\n# `).replace("\n\n# ", "\n\n# "),
  "adds a last line": text => `${text.trimEnd()}\n\nlogged ${random(1e6)}\n`,
  "removes what was added": text => text.replace(/^(added|logged) \d+\n\n?/gm, ""),
}

class Session {
  /** What must be in the notes at the end. */
  readonly words = new Set<string>()
  readonly log: string[] = []
  private count = 0

  constructor(
    private readonly workbench: Workbench,
    private readonly windows: Page[],
  ) {}

  private path = (note: string) => this.workbench.path(`${note}.md`)
  private readonly read = (note: string) => readFileSync(this.path(note), "utf8")
  /** But for the empty ones: the last of them come and go with the caret. */
  private async lines(page: Page) {
    const lines = await page.locator(".markdown-wysiwyg .cm-line >> visible=true").allInnerTexts()
    return lines.filter(line => line.trim())
  }

  private readonly shown = new Map<Page, string>()
  /** Texts that were given up for the file's: whoever undoes that gets them back as a whole. */
  private readonly givenUp = new Set<string>()
  private textOf = (page: Page) => `${this.windows.indexOf(page)}${this.shown.get(page)}`

  private async open(page: Page, note: string) {
    await page.click(`.file-tree-row[data-file-path$="/${note}.md"]`)
    await page.locator(`.qz-editor-host[data-qz-document-path$="/${note}.md"] >> visible=true`).waitFor()
    this.shown.set(page, note)
  }

  // ------------------------------------------------------------------------------ the user

  async type() {
    const page = pick(this.windows)
    const note = random(4) === 0 ? pick(notes) : (this.shown.get(page) ?? "a")
    const place = `${note}${pick(paragraphs)}`
    await this.settle(page)
    if (this.shown.get(page) !== note) await this.open(page, note)
    const line = page.locator(".markdown-wysiwyg .cm-line >> visible=true", {
      hasText: new RegExp(`^Paragraph ${place} `, "i"),
    })
    // End leads to the end of the row, and only the last one ends with the paragraph.
    await line.click({position: {x: 4, y: (await line.boundingBox())!.height - 8}})
    await page.keyboard.press("End")
    for (let words = 1 + random(3); words > 0; words--) {
      if (await page.locator(".comparison").isVisible()) return
      // None is the beginning of another.
      const word = `${place}w${++this.count}z`
      this.words.add(word)
      this.givenUp.delete(this.textOf(page))
      this.log.push(`window ${this.windows.indexOf(page)} types ${word}`)
      await page.keyboard.type(` ${word}`)
      if (random(2)) await this.change()
      await sleep(random(1500))
    }
  }

  /** Takes the last words back and puts them in again: nobody else's text may come or go with them. */
  async undo() {
    const page = pick(this.windows)
    if (!this.shown.has(page)) return
    await this.settle()
    if (this.givenUp.has(this.textOf(page))) return
    // A word that was typed slowly is taken back in parts.
    const foreign = async () => (await this.lines(page)).map(line => line.replace(/(?<=here\.).*/, ""))
    const before = await foreign()
    const text = await this.lines(page)
    this.log.push(`window ${this.textOf(page)} undoes`)
    await page.locator(".markdown-wysiwyg .cm-content >> visible=true").first().focus()
    await page.keyboard.press("Control+z")
    expect(await foreign(), this.story).toEqual(before)
    await page.keyboard.press("Control+y")
    expect(await this.lines(page), this.story).toEqual(text)
  }

  // ------------------------------------------------------------------------------ other programs

  async change() {
    const note = pick(notes)
    const name = pick(Object.keys(changes))
    const way = pick(["in place", "by a new file", "by deleting the old file", "in place"])
    const path = this.path(note)
    this.log.push(`a program ${name} in ${note}, ${way}`)
    const text = changes[name]!(this.read(note))
    if (way === "in place") writeFileSync(path, text)
    else if (way === "by a new file") {
      writeFileSync(`${path}.new`, text)
      renameSync(`${path}.new`, path)
    } else {
      rmSync(path)
      writeFileSync(path, text)
    }
  }

  async moveAway() {
    const path = this.path(pick(notes))
    this.log.push(`${path} is away for a while`)
    renameSync(path, `${path}.away`)
    await sleep(random(1000))
    renameSync(`${path}.away`, path)
  }

  // ------------------------------------------------------------------------------ conflicts

  /** The user chooses one of two versions; the words that only the other one has are given up. */
  private async choose(page: Page) {
    // What waits for a decision in another tab has a dot there.
    const waiting = page.locator(".tab:not(.active):has(.tab-dot)").first()
    if (
      !(await page.locator(".comparison, .editor-banner").first().isVisible()) &&
      (await waiting.isVisible())
    )
      await this.open(page, (await waiting.getAttribute("data-tab-path"))!.at(-4)!)
    const note = this.shown.get(page)!
    const compare = page.getByRole("button", {name: "Compare versions"})
    if (await compare.isVisible()) await compare.click().catch(() => {})
    if (!(await page.locator(".comparison").isVisible())) return
    const refresh = page.getByRole("button", {name: "Refresh comparison"})
    if (await refresh.isVisible()) await refresh.click()
    const own = (await this.lines(page)).join("\n")
    const disk = this.read(note)
    const takesDisk = random(2) === 0
    const [kept, left] = takesDisk ? [disk, own] : [own, disk]
    this.log.push(
      `window ${this.windows.indexOf(page)} takes ${takesDisk ? "the file's" : "its own"} text of ${note}`,
    )
    await page.getByRole("button", {name: takesDisk ? "Use disk version" : "Overwrite disk"}).click()
    // It stays when the file has changed meanwhile.
    await page.locator(".comparison").waitFor({state: "detached", timeout: 5000})
    for (const word of this.words) if (left.includes(word) && !kept.includes(word)) this.words.delete(word)
    if (takesDisk) this.givenUp.add(this.textOf(page))
  }

  /** Waits until everything is saved, and the windows show what is on the disk. */
  async settle(...pages: Page[]) {
    for (const end = Date.now() + 60_000; Date.now() < end; await sleep(200)) {
      let isQuiet = true
      for (const page of pages.length ? pages : this.windows) {
        if (await page.locator(".comparison, .editor-banner, .tab-dot").first().isVisible()) {
          isQuiet = false
          await this.choose(page).catch(error => this.log.push(String(error)))
        }
        const note = this.shown.get(page)
        if (note && (await this.lines(page)).join("\n") !== asShown(this.read(note))) isQuiet = false
      }
      if (isQuiet) return
    }
    throw new Error(`Windows and files never agree.\n${this.story}`)
  }

  /** What has happened, and what the notes hold. */
  get story() {
    return [...this.log.slice(-40), ...notes.map(this.read)].join("\n")
  }

  /** Words that are lost, doubled, or in a paragraph that isn't theirs. */
  misplaced() {
    const lines = notes.flatMap(note => this.read(note).split("\n"))
    const isInPlace = (word: string) => {
      const found = lines
        .flatMap(line => line.split(/\W/).map(part => (part === word ? line : "")))
        .filter(Boolean)
      return found.length === 1 && new RegExp(`^Paragraph ${word.slice(0, 2)} `, "i").test(found[0]!)
    }
    return [...this.words].filter(word => !isInPlace(word))
  }
}

it("what is typed stays in its paragraph, whoever else changes the notes", {
  timeout: time + 300_000,
}, async () => {
  const workbench = await startWorkbench({
    files: Object.fromEntries(notes.map(note => [`${note}.md`, write(note)])),
  })
  const session = new Session(workbench, [workbench.page, await workbench.openWindow(workbench.notes)])
  // All words are in view: only what is, can be read there.
  for (const page of workbench.windows()) await page.setViewportSize({width: 1600, height: 2400})
  for (const end = Date.now() + time; Date.now() < end; ) {
    const step = random(10)
    if (step < 6) await session.type()
    else if (step < 8) await session.change()
    else if (step < 9) await session.moveAway()
    else await session.undo()
    if (random(5) > 0) continue
    await session.settle()
    expect(session.misplaced(), session.story).toEqual([])
  }
  await session.settle()
  expect(session.misplaced(), session.story).toEqual([])
  console.log(`${session.words.size} words`)
})
