/*
 * Checks the exact Markdown written for links and images.
 */
import {expect, it} from "vitest"
import {markdownImage, markdownLink} from "./inline-link"

// The percent sign of a name is encoded too, so "100%.md" becomes "100%25.md" in the address but
// stays as it is in the label.
it.each([
  ["a [b]", "My Docs\\x(1).png", "[a \\[b\\]](<My Docs/x(1).png>)"],
  ["two\r\nlines", "notes#1.md", "[two lines](notes%231.md)"],
  ["100%", "100%.md", "[100%](100%25.md)"],
])("links to %s", (text, destination, link) => expect(markdownLink(text, destination)).toBe(link))

it.each([
  [{alt: "a", address: "photo(1).png"}, "![a](photo\\(1\\).png)"],
  [{alt: "a]", address: " my photo(1).png "}, "![a\\]](<my photo(1).png>)"],
  [{alt: "", address: "a <b>.png", title: 'say "x"'}, '![](<a %3Cb%3E.png> "say \\"x\\"")'],
])("writes the image %j", (image, markdown) => expect(markdownImage(image)).toBe(markdown))
