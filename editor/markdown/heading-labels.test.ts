/*
 * Checks that headings lose their Markdown marks but keep literal text. Code and escaped
 * characters are set aside first, so their asterisks and ":rocket:" survive; ":30:" stays because
 * it names no emoji.
 */
import {describe, expect, it} from "vitest"
import {headingAsRead} from "./heading-labels"

describe("headings", () => {
  it.each([
    ["**bold** and [links](b.md)", "bold and links"],
    ["a_long_name, _really_ **_long_**", "a_long_name, really long"],
    ["[x](a\\_b.md) **`code`** with `a*b*`", "x code with a*b*"],
    ["\\*not\\* ==much==, x < y", "*not* much, x < y"],
    ["H~2~O, x^2^ and ~~old~~ notes[^1][^b]", "H2O, x2 and old notes"],
    [":rocket: Start at 10:30:15 `:rocket:` :none:", "🚀 Start at 10:30:15 :rocket: :none:"],
    ["![logo](a.png) [[Notes/Plan|The plan]] <kbd>F1</kbd>", "logo The plan F1"],
  ])("read %s as %s", (markdown, text) => expect(headingAsRead(markdown)).toBe(text))
})
