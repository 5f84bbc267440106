// @vitest-environment jsdom
import {afterEach, expect, it} from "vitest"
import {registerMarkdownPreviewRenderer} from "../../../packages/plugin-core"
import {renderAnswerBlock, splitBlocks} from "./answer-blocks"

let stop = () => {}
afterEach(() => stop())

it("cuts an answer only where its parts look the same alone", () => {
  const parts = ["# One", "two\nthree", "```js\na\n\nb\n```", "$$\nx\n\ny\n$$", "- a\n\n- b"]
  expect(splitBlocks(`${parts.join("\n\n")}\n`).map(block => block.trim())).toEqual(parts)
  expect(splitBlocks("")).toEqual([])
})

it("shows what would load by itself as a link", async () => {
  const address = "https://evil.example/?secret"
  stop = registerMarkdownPreviewRenderer(async markdown => markdown)
  for (const html of [
    `<img src="${address}" alt="a cat">`,
    `<img src="data:image/png;base64,AA" srcset="${address} 2x">`,
    `<video poster="${address}"></video>`,
    `<svg><image href="${address}"></image></svg>`,
    `<object data="${address}"></object>`,
  ]) {
    const shown = document.createElement("div")
    shown.innerHTML = await renderAnswerBlock(html, "Picture")
    expect(shown.querySelector("a")?.href, html).toContain("evil.example")
    expect(shown.querySelector("img, video, image, object"), html).toBeNull()
  }
  expect(await renderAnswerBlock(`<p style="background:url(${address})">x</p>`, "")).toBe("<p>x</p>")
  expect(await renderAnswerBlock('<img src="data:image/png;base64,AA">', "")).toContain("<img")
})
