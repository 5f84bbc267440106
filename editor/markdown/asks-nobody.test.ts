// @vitest-environment jsdom
import {expect, it} from "vitest"
import {askingNobody, linkOutsidePictures} from "./asks-nobody"
import {MarkdownParser} from "./parser"
import {normalizeSyntaxOptions} from "./syntax-options"

const address = "https://evil.example/?secret"

it("shows what would load by itself as a link", () => {
  // The outside address sits somewhere else in each case. In the second and third, `src` or the
  // first candidate names nothing outside, so the search has to go on through `srcset`.
  for (const html of [
    `<img src="${address}" alt="a cat">`,
    `<img src="data:image/png;base64,AA" srcset="${address} 2x">`,
    `<img srcset="a.png 1x,${address} 2x">`,
    `<video poster="${address}"></video>`,
    `<svg><image href="${address}"></image></svg>`,
    `<object data="${address}"></object>`,
  ]) {
    const shown = document.createElement("div")
    shown.innerHTML = linkOutsidePictures(html)
    expect(shown.querySelector("a")?.href, html).toContain("evil.example")
    expect(shown.querySelector("img, video, image, object"), html).toBeNull()
  }
  // `\75` is the style sheet escape for `u`, so the second style calls `url` too; its backslash is
  // enough to drop the attribute. A paragraph is no picture, so it stays and loses only the
  // attributes.
  for (const style of [`background:url(${address})`, `background:\\75rl(${address})`])
    expect(linkOutsidePictures(`<p style="${style}" background="${address}">x</p>`)).toBe("<p>x</p>")
  const own = '<img src="data:image/png;base64,AA"><img src="a.png"><a href="https://x.org">x</a>'
  expect(linkOutsidePictures(own)).toBe(own)
  const parser = new MarkdownParser(undefined, true)
  // The title is assigned before the address, hence the order of the attributes.
  expect(parser.html(`![a cat](${address})`)).toBe(
    `<p><a title="${address}" href="${address}">a cat</a></p>\n`,
  )
})

it("draws what can name no address", () => {
  const drawn = (text: string) => {
    const {special, html} = askingNobody(normalizeSyntaxOptions(), text)
    return [special.items.plantuml, special.items.mermaid, html.items.html_tables]
  }
  expect(drawn("```mermaid\ngraph TD; A-->B\n```")).toEqual([false, true, true])
  // Without its line break the fourth text reads `https:x.org`; the last is caught by `&#`.
  // Mermaid, drawn above, now shows as source too.
  for (const text of [
    "https:x.org",
    "//x.org",
    "https:\\/\\/x.org",
    "ht\ntps:x.org",
    "&#104;ttps&colon;x.org",
  ])
    expect(drawn(text), text).toEqual([false, false, false])
})
