// The same with real keys in a page, where they also lead into tables, drawings and wrapped lines: in half an hour.
import type {EditorState} from "@codemirror/state"
import {describe, expect, it} from "vitest"
import type {} from "../../dev/typing/main"
import {smallestChange} from "../../editor/commands/inline-markup/render"
import {page, useTypingPage} from "../editor-page"
import {effectOf} from "./effects"
import {keyComplaint, typingComplaint} from "./judge"
import {keysOf} from "./keys"
import {caretPlaces} from "./places"
import {marked, opened} from "./run"
import {settled} from "./stand-in"
import {shown, typed, written} from "./texts"

/** What opens dialogs, types by itself, or leaves marks that only the page's own state knows to wait for text. */
const isLeftOut = (key: string) =>
  /^(?:Mod-k|Mod-Shift-i|Ctrl-m|escape|space|cut)$/.test(key) ||
  /^(?:formats|inserts)$/.test(effectOf(key, "linux"))

const keys = [...keysOf("linux").keys()].filter(key => !isLeftOut(key))

const named = ["ArrowLeft", "ArrowRight", "ArrowUp", "ArrowDown", "PageUp", "PageDown", "Home", "End"].concat(
  ["Enter", "Space", "Tab", "Backspace", "Delete"],
)
const forBrowser = (key: string) =>
  key
    .split("-")
    .map(part => (part === "Mod" ? "Control" : (named.find(name => name.toLowerCase() === part) ?? part)))
    .join("+")

describe.runIf(process.env.KEYS_REACH)("no key harms anything in the page", () => {
  useTypingPage()

  /** What the page holds. Since a deletion marks can wait for text, which only the state before it tells. */
  const now = async (before?: EditorState) => {
    const {text, isText, ...selection} = await page.evaluate(() => {
      const {state, contentDOM} = window.editor.view
      const {anchor, head} = state.selection.main
      return {text: state.doc.toString(), anchor, head, isText: document.activeElement === contentDOM}
    })
    const start = before ?? opened(text)
    const changes = smallestChange(0, start.doc.toString(), text)
    return {isText, state: settled(start.update({changes, selection, filter: false, userEvent: "delete"}))}
  }

  /** Presses a key and types a letter. Answers what a person would complain of. */
  async function complaintAbout(key: string, text: string, anchor: number) {
    await page.evaluate(
      ([text, anchor]) => {
        const {editor} = window
        if (editor.view.state.doc.toString() !== text) editor.setContent(text)
        editor.focus()
        editor.view.dispatch({selection: {anchor}, userEvent: "select"})
      },
      [text, anchor] as const,
    )
    const before = await now()
    await page.keyboard.press(forBrowser(key))
    const after = await now(before.state)
    const found = keyComplaint(effectOf(key, "linux"), before.state, after.state)
    const report = (complaint: string, ...states: (typeof before)[]) =>
      `${key}: ${shown(complaint)}\n${states.map(({state}) => marked(state)).join("\n=>\n")}`
    if (found) return report(found, before, after)
    await page.keyboard.insertText(typed)
    const last = await now()
    if (!last.state.doc.toString().includes(typed))
      return report("what was typed is lost", before, after, last)
    // Among marks that show, a letter is one of them.
    const {head, empty} = after.state.selection.main
    const isInText = after.isText && empty && caretPlaces(after.state).includes(head)
    const wrong = isInText && typingComplaint(before.state, after.state, last.state)
    if (wrong) return report(wrong, before, after, last)
  }

  it.each(Object.entries(written))(
    "%s",
    async (_name, text) => {
      const complaints: string[] = []
      for (const key of keys)
        for (const place of caretPlaces(opened(text))) {
          const complaint = await complaintAbout(key, text, place)
          if (complaint) complaints.push(complaint)
        }
      expect(complaints).toEqual([])
    },
    3_600_000,
  )
})
