/*
 * Lays out stars, where one hub has all the links, and checks that the hub ends within 60 pixels
 * of the middle.
 */
import {expect, it} from "vitest"
import {layoutLinkGraph} from "./layout-link-graph"

it("keeps a file in the middle that all others link to, however many they are", () => {
  for (const count of [30, 131, 400, 770]) {
    const edges = Array.from({length: count - 1}, (_, at) => [at + 1, 0] as const)
    const [hub] = layoutLinkGraph(count, edges, 600, 600, {})
    expect(Math.hypot(hub!.x - 300, hub!.y - 300), `${count} files`).toBeLessThan(60)
  }
})
