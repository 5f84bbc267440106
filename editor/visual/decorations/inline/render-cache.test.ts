import {expect, it} from "vitest"
import type {EditorHost} from "../../../api/host"
import {MarkdownParser, normalizeSyntaxOptions} from "../../../markdown"
import {emptyIndex} from "../../../markdown/block-index/records"
import {renderCacheOf} from "./render-cache"

it("renders anew only what other definitions may have changed", () => {
  const host = {parser: new MarkdownParser(normalizeSyntaxOptions())} as unknown as EditorHost
  const cacheWith = (href: string) => renderCacheOf(host, {...emptyIndex, references: {A: {href, title: ""}}})
  const cache = cacheWith("b.md")
  expect(cache.inlineHtml("[x][a]")).toContain("b.md")
  expect(cacheWith("b.md")).toBe(cache)
  expect(cacheWith("c.md").inlineHtml("[x][a]")).toContain("c.md")
})
