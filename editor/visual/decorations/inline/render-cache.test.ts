/*
 * Looks up the cache of one editor object three times: equal definitions in a new index must give
 * the same cache, a changed address another one.
 */
import {expect, it} from "vitest"
import type {EditorContext} from "../../../context"
import {emptyIndex} from "../../../markdown/block-index/records"
import {renderCacheOf} from "./render-cache"

it("keeps what is rendered while all definitions stay the same", () => {
  const editor = {parser: {}} as EditorContext
  const cacheWith = (href: string) =>
    renderCacheOf(editor, {...emptyIndex, references: {A: {href, title: ""}}})
  const cache = cacheWith("b.md")
  expect(cacheWith("b.md")).toBe(cache)
  expect(cacheWith("c.md")).not.toBe(cache)
})
