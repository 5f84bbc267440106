/*
 * Parses made-up texts with the whole Markdown language and checks that the bounds on inline rules
 * drop only what goes beyond them.
 */
import {expect, it} from "vitest"
import {normalizeSyntaxOptions} from "../../markdown/syntax-options"
import {markdownLanguage} from "./markdown-language"

const {parser} = markdownLanguage(normalizeSyntaxOptions()).language

/** The texts of all nodes of a kind. */
function found(text: string, name: string) {
  const texts: string[] = []
  parser
    .parse(text)
    .iterate({enter: node => void (node.name === name && texts.push(text.slice(node.from, node.to)))})
  return texts
}

it("finds code and links beside marks that have no end", () => {
  // Runs of 3 to 52 backticks, each length once, so none closes another.
  const runs = Array.from({length: 50}, (_, length) => "`".repeat(length + 3)).join(" ")
  expect(found(`> ${runs} \`a\` \`\`b\`c\`\` \``, "InlineCode")).toEqual(["`a`", "``b`c``"])
  // 30 levels stay within the 32 allowed; the 40 unclosed ones below do not.
  const address = `${"(".repeat(30)}b${")".repeat(30)}`
  expect(found(`[a](${address}) [c](${"(".repeat(40)}`, "URL")).toEqual([address])
})

it("takes the marks of a paragraph that is full of them as text from some point on", () => {
  const links = found("[a](b) ".repeat(5000), "Link").length
  expect(links).toBeGreaterThan(3000)
  expect(links).toBeLessThan(5000)
  expect(found("<b>a</b> ".repeat(5000), "HTMLTag").length).toBeLessThan(5000)
  // The blank line begins a new paragraph, whose count starts at zero again.
  expect(found(`${"*a* ".repeat(5000)}\n\n*b*`, "Emphasis").at(-1)).toBe("*b*")
})
