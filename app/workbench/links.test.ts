/*
 * Checks in a running workbench how notes refer to other files: links, embeds, backlinks,
 * pictures, pasted images, and an editor lent to plugins. Each test begins with its own set of
 * files, acts through the page or writes to the disk directly, and then polls until the page or
 * the disk shows the result.
 */
import {mkdir, readdir, rename, rm, writeFile} from "node:fs/promises"
import {expect, it} from "vitest"
import {shareWorkbench} from "../../testing/shared-workbench"

const begin = shareWorkbench()

/**
 * Reads again until the matcher holds, for up to 20 seconds, because changes on the disk reach the
 * page with a delay.
 */
const eventually = <Result>(read: () => Result | Promise<Result>) => expect.poll(read, {timeout: 20_000})

/** A picture of one colour. */
const picture = (width: number, color: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="20"><rect width="99" height="20" fill="${color}"/></svg>`

it("shows what a note refers to, and follows what other programs do to the folder", async () => {
  const workbench = await begin({
    "a.md": "[[b]] [[c]] [x](b.md#part)\n\n![[b#Part]]\n\n![](C%23/p.svg)\n\n![[loop]]\n\nend",
    "b.md": "# B\n\n# Part\n\none",
    "C#/p.svg": picture(50, "red"),
    "loop.md": 'around ![[loop]]\n\n```Mermaid\npie\n  "a": 1\n```',
  })
  const {page, path} = workbench
  await workbench.open("a.md")
  await page.getByRole("tab", {name: "Links"}).click()
  // One string holds the titles in page order, so a single poll compares the targets, their order
  // and the unresolved marks.
  const links = () =>
    page.$$eval(".markdown-wysiwyg .cm-content > .cm-line > * > [title], .cm-line > .qz-link", found =>
      found.map(link => link.getAttribute("title")).join(),
    )
  const embeds = () => page.$$eval(".qz-embed", found => found.map(embed => embed.textContent!.trim()))
  const backlinks = () =>
    page.$$eval(".backlink strong", found => found.map(({textContent}) => textContent).join())
  // `c.md` doesn't exist yet. Writing it further down must take the mark away without any action
  // in the page.
  await eventually(links).toBe("b,c · unresolved,b.md#part")
  // `loop.md` embeds itself, so its embed has to end in a notice instead of nesting without end.
  await expect
    .poll(embeds)
    .toEqual(["Part\none", expect.stringContaining("Circular embed or nesting limit reached.")])
  // The natural width tells which picture was loaded: 50 for the first, 70 for the one that later
  // replaces it under the same name. A picture kept from before would stay at 50.
  const width = () => page.$eval(".qz-image img", image => (image as HTMLImageElement).naturalWidth)
  await eventually(width).toBe(50)

  await page.locator(".qz-embed svg.mermaid").waitFor()

  await writeFile(path("c.md"), "to [[a]]")
  await eventually(links).toBe("b,c,b.md#part")
  await eventually(backlinks).toMatch(/^c\.md,/)

  await writeFile(path("C#/p.svg"), picture(70, "blue"))
  await eventually(width).toBe(70)
  await writeFile(path("b.md"), "# Part\n\ntwo")
  await eventually(embeds).toContain("Part\ntwo")

  await mkdir(path("sub"))
  await rename(path("b.md"), path("sub/b.md"))
  await rm(path("c.md"))
  // After the move `[[b]]` still resolves, since a bare name is found in `sub` too, while
  // `b.md#part` names a path that is gone. `c` is unresolved again because its file was removed.
  await eventually(links).toBe("b,c · unresolved,b.md#part · unresolved")
  await eventually(embeds).toContain("Part\ntwo")
  await eventually(backlinks).not.toMatch(/^c\.md/)
})

it("follows links to their place, asks which note is meant, and makes the one that is missing", async () => {
  // Sixty paragraphs on either side keep the heading away from both ends of the note.
  const filler = "line\n\n".repeat(60)
  const workbench = await begin({
    "a.md": "[[b#Part]] [[twice]] [[new/One]] [here](#end)\n\n# End",
    "b.md": `${filler}# Part\n\n${filler}`,
    "x/twice.md": "first",
    "y/twice.md": "second",
  })
  const {page} = workbench
  // Opens `a.md` anew each time, because the link followed before has led to another note.
  const follow = async (name: string) => {
    await workbench.open("a.md")
    await workbench.text.getByText(name, {exact: true}).click({modifiers: ["Control"]})
  }
  const isActive = (name: string) => page.locator(`.tab.active[data-tab-path$="/${name}"]`).waitFor()
  await follow("b")
  await isActive("b.md")
  const caretLine = () => workbench.text.locator(".qz-heading", {hasText: "Part"}).isVisible()
  await eventually(caretLine).toBe(true)

  await follow("twice")
  // Two notes bear this name, so the workbench asks. Taking the second shows that the answer
  // counts, not merely the first match.
  await page.getByRole("button", {name: "y/twice.md"}).click()
  await isActive("y/twice.md")
  await workbench.text.getByText("second").waitFor()

  await follow("One")
  await page.getByRole("button", {name: "Create", exact: true}).click()
  await isActive("new/One.md")
  await page.keyboard.type("one")
  // The file holds exactly what was typed, so the new note starts empty and takes the keyboard
  // without a click.
  await eventually(() => workbench.read("new/One.md")).toBe("one")
})

it("stores pasted pictures, each in a file of its own", async () => {
  const workbench = await begin({"C# notes/a.md": "text"})
  const {page} = workbench
  await page.click('.file-tree-row[data-file-path$="/C# notes"]')
  await workbench.open("a.md")
  await workbench.goToEnd()
  await workbench.text.evaluate(
    (element, svg) => {
      const clipboardData = new DataTransfer()
      for (const name of ["one.svg", "two.svg"])
        clipboardData.items.add(new File([svg], name, {type: "image/svg+xml"}))
      const pasted = {clipboardData, bubbles: true, cancelable: true}
      // The second paste comes before the first can have finished its work on the disk. Two files
      // in each of two pastes must still give four names, with none overwritten.
      element.dispatchEvent(new ClipboardEvent("paste", pasted))
      element.dispatchEvent(new ClipboardEvent("paste", pasted))
    },
    picture(30, "red"),
  )
  // The folder may not be there before the first picture is stored, which counts as no pictures.
  const stored = async () =>
    (await readdir(workbench.path(".assert")).catch(() => [])).filter(name => /^\d+\.png$/.test(name))
  await eventually(async () => (await stored()).length).toBe(4)
  const text = () => workbench.read("C# notes/a.md")
  // The note lies one folder down, so its links have to climb out with `..` first.
  for (const name of await stored()) await eventually(text).toContain(`](../.assert/${name})`)
  await workbench.text
    .locator(".cm-line")
    .first()
    .click({position: {x: 2, y: 12}})
  const widths = () =>
    page.$$eval(".qz-image img", images => images.map(image => (image as HTMLImageElement).naturalWidth))
  await eventually(widths).toEqual([30, 30, 30, 30])
})

it("lends plugins an editor that knows the files beside its text", async () => {
  const workbench = await begin({"notes/b.md": "", "notes/p.svg": picture(40, "red")})
  const {page, path} = workbench
  // A symbol can't be passed into the page, but its key can. `Symbol.for` finds the same
  // registered symbol there.
  const slot = Symbol.for("@qzlo/plugin-core/standalone-markdown-editor").description!
  const text = await page.evaluate(
    async ([slot, path]) => {
      const {provider} = (globalThis as never)[Symbol.for(slot)] as {
        provider: typeof import("../../packages/plugin-core").mountStandaloneMarkdownEditor
      }
      const element = document.body.appendChild(document.createElement("div"))
      element.id = "lent"
      element.style.cssText = "position: fixed; inset: 0; z-index: 9; background: white"
      // No `notes/a.md` was created: the path only gives the place from which `p.svg` and `[[b]]`
      // are looked up.
      const editor = await provider({element, path, markdown: "text [[b]]\n\n![](p.svg)\n\n"})
      editor.focus()
      return editor.getContent()
    },
    [slot, path("notes/a.md")] as const,
  )
  expect(text).toBe("text [[b]]\n\n![](p.svg)\n\n")
  await page.locator('#lent [data-reference-status="resolved"]').waitFor()
  const width = () => page.$eval("#lent .qz-image img", image => (image as HTMLImageElement).naturalWidth)
  await eventually(width).toBe(40)
})
