import {readFile, rename, writeFile} from "node:fs/promises"
import type {Page} from "playwright-core"
import {requestBackend} from "../../packages/core/channels/plugin-backends"
import type {DesktopBridge} from "../../shell"
import {startWorkbench, type Workbench, type WorkbenchSettings} from "../workbench"

declare const desktopBridge: DesktopBridge

const note = (name: string) => `# Note ${name}

First words.

- [ ] task one
- [ ] task two

Middle words.

| k | v |
| --- | --- |
| left | right |

## Part two

Last words.
`

// biome-ignore lint/suspicious/noExplicitAny: each tool answers something else
type Answer = Record<string, any>

/** Somebody who writes in a window of the application. */
export class Writer {
  /** Where they write: the name of a note, or "chat" for the assistant's field. */
  place = "a.md"
  /** The note that they have in front. */
  note = "a.md"
  readonly names = ["a.md", "b.md", "c.md"]
  /** How many notes they have made. */
  made = 0
  private word = ""
  private changes = 0
  private other?: Page

  private constructor(readonly workbench: Workbench) {}

  static async start(options: WorkbenchSettings = {}): Promise<Writer> {
    const workbench = await startWorkbench({
      ...options,
      files: {"a.md": note("a"), "b.md": note("b"), "c.md": note("c"), "code.ts": "let a = 1\n"},
      settings: {"plugins.installed": ["assistant"], "plugins.enabled": ["assistant"]},
    })
    const writer = new Writer(workbench)
    try {
      await workbench.application.until(() => writer.tool("workspace").catch(() => undefined))
      await workbench.open("b.md")
      await workbench.open("a.md")
      await writer.goTo("First words")
      return writer
    } catch (error) {
      await workbench.dispose()
      throw error
    }
  }

  get page() {
    return this.workbench.page
  }

  get text() {
    return this.workbench.text
  }

  row = (name: string, page = this.page) => page.locator(`.file-tree-row[data-file-path$="/${name}"]`)

  /** Calls a tool as the assistant does, which the writer doesn't know of. */
  tool(name: string, args: object = {}): Promise<Answer> {
    const payload = {
      permission: "workspace-write",
      workspaceRoot: this.workbench.notes,
      version: 1,
      name: `folivant_${name}`,
      arguments: args,
    }
    return this.page.evaluate(([channel, request]) => desktopBridge.invoke(channel, request), [
      requestBackend.name,
      {id: "assistant", method: "callTool", payload},
    ] as const) as Promise<Answer>
  }

  /** Puts the caret behind some words of the note. */
  async goTo(words: string) {
    await this.text.getByText(words).first().click()
    await this.page.keyboard.press("End")
    this.place = this.note
  }

  /** The writer has chosen another note, and sees its tab. */
  async turnTo(name: string) {
    this.place = this.note = name
    await this.page.locator(`.tab.active[data-tab-path$="/${name}"]`).waitFor()
  }

  // ------------------------------------------------------------------------------ what others do to the note

  async renameElsewhere() {
    this.other ??= await this.workbench.openWindow(this.workbench.notes)
    const {other, note} = this
    const name = `${note[0]}${++this.changes}.md`
    await this.row(note, other).click({button: "right"})
    await other.getByRole("menuitem", {name: "Rename", exact: true}).click()
    await other.getByRole("textbox", {name: "Rename"}).fill(name)
    await other.keyboard.press("Enter")
    await this.page.locator(`.tab.active[data-tab-path$="/${name}"]`).waitFor()
    this.names[this.names.indexOf(note)] = name
    if (this.place === note) this.place = name
    this.note = name
  }

  /** Adds some words to the file. The writer sees them before they go on: otherwise it is a conflict. */
  async changeFile() {
    const path = await this.savedFile()
    const words = `Words ${++this.changes} of another program.`
    await writeFile(path, `${await readFile(path, "utf8")}\n${words}\n`)
    await this.text.getByText(words).waitFor({state: "attached"})
  }

  /** @param time how long, in milliseconds */
  async takeFileAway(time: number) {
    const path = await this.savedFile()
    await rename(path, `${path}~`)
    await this.page.waitForTimeout(time)
    await rename(`${path}~`, path)
  }

  /** The note's file, with all that was typed: other programs may change it without a conflict. */
  private async savedFile() {
    const path = this.workbench.path(this.note)
    const isIn = (await this.find(this.word)) === this.note
    await this.workbench.application.until(
      async () => !isIn || (await readFile(path, "utf8")).includes(this.word),
    )
    await this.page.locator(`.tab.dirty[data-tab-path="${path}"]`).waitFor({state: "detached"})
    return path
  }

  // ------------------------------------------------------------------------------ words

  /** Types a word that occurs nowhere else, and answers where it stands then. */
  async type(word: string): Promise<string> {
    this.word = word
    await this.page.keyboard.type(` ${word}`, {delay: 10})
    let found = ""
    for (const end = Date.now() + 10_000; !found && Date.now() < end; await this.page.waitForTimeout(30))
      found = await this.find(word)
    return found || "nowhere"
  }

  private find(word: string): Promise<string> {
    return this.page.evaluate(word => {
      const fields = [...document.querySelectorAll<HTMLInputElement>("input, textarea")]
      const field = fields.find(({value}) => value.includes(word))
      if (field) return field.placeholder === "Write a message" ? "chat" : `field ${field.ariaLabel}`
      const texts = [...document.querySelectorAll(".cm-content")]
      const text = texts.find(({textContent}) => textContent!.includes(word))
      const path = text?.closest<HTMLElement>("[data-qz-document-path]")?.dataset.qzDocumentPath
      return path?.split("/").at(-1) ?? ""
    }, word)
  }

  /** How many proposed paragraphs are part of the note now. Cards show theirs, too. */
  accepted = () =>
    this.page
      .locator(".markdown-wysiwyg .cm-line:not([data-review-id] *) >> visible=true", {hasText: "Proposed."})
      .count()

  /** Brings about what the next act expects, if it isn't so: a note with text in front, and no card above it. */
  async tidy() {
    const {page, names} = this
    const note = names.includes(this.note) ? this.note : names[0]!
    const isInFront = await page.locator(`.tab.active[data-tab-path$="/${note}"]`).count()
    const cards = page.locator('[data-action="reject"] >> visible=true')
    if (isInFront && !(await cards.count())) return
    if (!isInFront) await this.workbench.open(note)
    while (await cards.count()) await cards.first().click()
    this.note = note
    if (this.place === "chat") await page.getByPlaceholder("Write a message").click()
    else await this.goTo("First words")
  }
}
