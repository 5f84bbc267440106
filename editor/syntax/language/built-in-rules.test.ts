/*
 * Ties the rule changes to one exact parser version and checks where HTML blocks in a quote end.
 */
import {readFileSync} from "node:fs"
import {expect, it} from "vitest"
import {dependencies} from "../../../package.json"
import {normalizeSyntaxOptions} from "../../markdown/syntax-options"
import {markdownLanguage} from "./markdown-language"

it("changes the rules of the parser that it knows", () => {
  const {version} = JSON.parse(readFileSync("node_modules/@lezer/markdown/package.json", "utf8"))
  const message =
    "built-in-rules.ts changes private members: compare them with those of the new version first"
  expect(version, message).toBe("1.8.3")
  // This needs an exact version in package.json: a range such as "^1.8.3" would not be equal.
  expect(dependencies["@lezer/markdown"], message).toBe(version)
})

// The comment runs on over its empty line up to "-->", while the div ends at its own.
it.each(["> <!--\n> a\n>  \n> b -->\n\nbelow", "> <div>\n>\n> a\n\nbelow"])(
  "finds what stands below HTML with an empty line in a quote: %j",
  text => {
    const tree = markdownLanguage(normalizeSyntaxOptions()).language.parser.parse(text)
    const {name, from, to} = tree.topNode.lastChild!
    expect([name, text.slice(from, to)]).toEqual(["Paragraph", "below"])
  },
)
