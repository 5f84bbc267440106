/*
 * Runs ChangeNotices on a real editor state and fake timers, and checks what the application's
 * callbacks receive. Each test opens a text through one helper, whose edits change the state and
 * report the transaction at once. The tests cover offsets in the file, the delay of large texts
 * and failing callbacks; the last one pins the digest of two short texts.
 */
import {EditorState} from "@codemirror/state"
import {afterEach, beforeEach, expect, it, vi} from "vitest"
import {RawText, rawTextField} from "../syntax/raw-text"
import {ChangeNotices} from "./change-notices"
import {textDigest} from "./digest"
import {PendingWork} from "./pending-work"

const onFailure = vi.fn()
const context = {documentId: "a", isComposing: false, canDelay: (text: RawText) => text.doc.length > 100}

beforeEach(() => void vi.useFakeTimers())
// The failure mock is shared by the tests, so its calls must be forgotten between them.
afterEach(() => {
  vi.useRealTimers()
  vi.clearAllMocks()
})

function open(raw: string, callbacks: ConstructorParameters<typeof ChangeNotices>[3]) {
  const text = RawText.read(raw)
  let state = EditorState.create({doc: text.doc, extensions: rawTextField.init(() => text)})
  const notices = new ChangeNotices(context, new PendingWork(onFailure), onFailure, callbacks)
  const edit = (from: number, insert: string) => {
    const transaction = state.update({changes: {from, insert}})
    state = transaction.state
    notices.report([transaction])
  }
  return {notices, edit}
}

it("reports changes in offsets of the file, and then no whole texts", () => {
  const onChange = vi.fn()
  const onChangeSet = vi.fn()
  const {edit} = open("a\r\nb", {onChange, onChangeSet})
  // The editor counts the line break as one character and the file as two, so 3 becomes 4. The
  // break inserted next is reported as the file writes it.
  edit(3, "x")
  edit(1, "\n")
  expect(onChangeSet.mock.calls).toEqual([
    [[[{from: 4, to: 4, insert: "x"}]], {documentId: "a", version: 1, source: "edit"}],
    [[[{from: 1, to: 1, insert: "\r\n"}]], {documentId: "a", version: 2, source: "edit"}],
  ])
  expect(onChange).not.toHaveBeenCalled()
})

it("reports a small text at once, and a large one now and then", () => {
  const onChange = vi.fn()
  open("a", {onChange}).edit(0, "b")
  expect(onChange).toHaveBeenLastCalledWith("ba", expect.objectContaining({version: 1}))

  const {edit, notices} = open("a".repeat(200), {onChange})
  // The edits come at 0, 150 and 300 ms. The first starts the timer of 350 ms and the others only
  // replace the queued text, so one call brings version 3; the small text above made the other.
  for (const insert of "xyz") {
    edit(0, insert)
    vi.advanceTimersByTime(150)
  }
  expect(onChange).toHaveBeenCalledTimes(2)
  expect(onChange.mock.lastCall).toEqual([`zyx${"a".repeat(200)}`, expect.objectContaining({version: 3})])
  // This edit is still waiting when the callback is taken away, which delivers it first.
  edit(0, "w")
  notices.setOnChange(undefined)
  expect(onChange).toHaveBeenCalledTimes(3)
})

it("keeps failures of the application's callbacks away from the user", async () => {
  open("a", {
    onChange() {
      throw new Error("now")
    },
  }).edit(0, "b")
  open("a", {onChange: () => Promise.reject(new Error("later"))}).edit(0, "b")
  await vi.runAllTimersAsync()
  expect(onFailure.mock.calls.map(([error]) => error.message)).toEqual(["now", "later"])
})

it("sums a text up", () => expect(["", "a"].map(textDigest)).toEqual(["0:2166136261", "1:3826002220"]))
