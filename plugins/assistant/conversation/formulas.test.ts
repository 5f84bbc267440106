/*
 * Compares what withDollars makes of bracketed formulas with the expected text, and checks that
 * code, unclosed brackets and a bracketed link stay untouched.
 */
import {expect, it} from "vitest"
import {withDollars} from "./formulas"

it("shows formulas in brackets as formulas, but for those in code", () => {
  // The indented formula keeps its indent on all three lines, so it stays inside its list item. A
  // fence that is never closed protects everything up to the end.
  const cases = [
    ["so \\(x_1\\) and \\( y \\)", "so $x_1$ and $y$"],
    ["\\[\na^2\n\\]\n\nthen", "$$\na^2\n$$\n\nthen"],
    ["- so\n\n  \\[ x \\]", "- so\n\n  $$\n  x\n  $$"],
    ["write \\[name\\](address)", "write \\[name\\](address)"],
    ["a \\[1] and \\(half", "a \\[1] and \\(half"],
    ["`\\(x\\)` ``a`\\(b\\)``", "`\\(x\\)` ``a`\\(b\\)``"],
    ["```tex\n\\(x\\)\n```\n\\(y\\)", "```tex\n\\(x\\)\n```\n$y$"],
    ["~~~\n\\(x\\)", "~~~\n\\(x\\)"],
  ]
  for (const [written, shown] of cases) expect(withDollars(written!)).toBe(shown)
})
