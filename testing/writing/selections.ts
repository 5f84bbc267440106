import {type EditorState, Transaction} from "@codemirror/state"
import {replacing} from "../../editor/commands/replace/selection"
import {apply, edits, open} from "./edits"
import {complaint, looksComplaint} from "./judge"
import {see} from "./seen"

/** Small texts in which each capital stands for a letter of its own. */
export const texts = {
  paragraphs: "AB CD\n\nEF GH\n\nIJ KL",
  formats: "AB **CD *EF*** `GH` ~~IJ~~ KL",
  links: "AB [CD **EF**](u) GH\n\n**IJ** KL",
  headings: "# AB CD\n\nEF\n\n## **GH** IJ\n\nKL",
  bullets: "- AB CD\n- EF\n- **GH** IJ\n- KL",
  numbers: "1. AB\n2. CD EF\n3. GH\n\nIJ",
  tasks: "- [ ] AB\n- [x] CD EF\n- [ ] GH",
  "nested lists": "- AB\n  - CD\n  - EF\n- GH\n  1. IJ\n  2. KL",
  "loose lists": "- AB\n\n  CD\n\n- EF\n\nGH",
  quotes: "> AB CD\n>\n> EF\n\nGH",
  "quoted lists": "> - AB\n> - CD\n>\n> EF\n\nGH",
  "nested quotes": "> AB\n>\n> > CD\n> >\n> > EF\n>\n> GH",
  code: "AB\n\n```js\nCD\n  EF\n```\n\nGH",
  "code in a list": "- AB\n\n  ```js\n  CD\n  EF\n  ```\n- GH",
  "code in a quote": "> AB\n>\n> ```\n> CD\n> EF\n> ```\n\nGH",
  formulas: "AB\n\n$$\nCD\nEF\n$$\n\nGH",
  tables: "AB\n\n| CD | EF |\n| --- | --- |\n| GH | IJ |\n\nKL",
  rules: "AB\n\n---\n\nCD\n\n---\n\nEF",
  pictures: "AB\n\n![](u)\n\nCD ![](u) EF",
  "line breaks": "AB\\\nCD\n\nEF\\\nGH",
  properties: "---\ntitle: AB\n---\n\nCD\n\nEF",
}

const own = (text: string) =>
  text.replace(/[A-Z]/g, letter => String.fromCharCode(0x4e00 + letter.charCodeAt(0)))
const shown = (text: string) =>
  text.replace(/[\u4e41-\u4e5a]/g, letter => String.fromCharCode(letter.charCodeAt(0) - 0x4e00))

const ways: Record<string, (state: EditorState) => EditorState> = {
  delete: state => apply(state, {...replacing(state, state.selection.main), userEvent: "delete.selection"}),
  type: state => edits.type!.run(state, "\uac00", undefined as never),
  "cut and paste back": state => edits["cut and paste in place"]!.run(state, "", undefined as never),
}

/** What a person would complain of when each possible selection of a text is deleted, typed over, or cut and pasted back. */
export function selectionFaults(text: string): string[] {
  const start = open(own(text))
  // The properties' card has inputs of its own.
  const letters = see(start).filter(({look}) => look !== "FrontMatter")
  const places = [...new Set(letters.flatMap(({position}) => [position, position + 1]))]
  const faults: string[] = []
  for (const anchor of places)
    for (const head of places.filter(place => place > anchor)) {
      const before = start.update({
        selection: {anchor, head},
        filter: false,
        annotations: Transaction.addToHistory.of(false),
      }).state
      for (const [way, run] of Object.entries(ways)) {
        const after = run(before)
        const isBack = way.startsWith("cut")
        const found = isBack
          ? after.doc.eq(before.doc)
            ? undefined
            : "the text is another one"
          : (complaint({before, after, typed: way === "type" ? "\uac00" : ""}) ??
            (way === "delete" ? looksComplaint(before, ways.type!(after), "\uac00") : undefined))
        const marked = `${text.slice(0, anchor)}|${text.slice(anchor, head)}|${text.slice(head)}`
        if (found) faults.push(`${way}: ${shown(found)}\n${marked}\n=>\n${shown(after.doc.toString())}`)
      }
    }
  return faults
}
