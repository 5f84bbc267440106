import {expect, it} from "vitest"
import {markdownLink} from "./inline-link"

it.each([
  ["a [b]", "My Docs\\x(1).png", "[a \\[b\\]](<My Docs/x(1).png>)"],
  ["two\r\nlines", "notes#1.md", "[two lines](notes%231.md)"],
  ["100%", "100%.md", "[100%](100%25.md)"],
])("links to %s", (text, destination, link) => expect(markdownLink(text, destination)).toBe(link))
