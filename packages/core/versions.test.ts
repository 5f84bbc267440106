/*
 * Runs compareVersions on a table of pairs; the "beta" in "1.2.0-beta" counts as a fourth number,
 * 0.
 */
import {expect, it} from "vitest"
import {compareVersions} from "./versions"

it("compares versions by their numbers", () => {
  const order: [string, string, number][] = [
    ["1.2", "1.2.0", 0],
    ["v1.10.0", "1.9.9", 1],
    ["1.2.0-beta", "1.2.0.0", 0],
    ["1.0", "1.0.1", -1],
  ]
  for (const [first, second, result] of order) expect(compareVersions(first, second)).toBe(result)
})
