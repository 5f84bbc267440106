import {readFileSync} from "node:fs"
import {expect, it} from "vitest"
import {dependencies} from "../../../package.json"

it("changes the rules of the parser that it knows", () => {
  const {version} = JSON.parse(readFileSync("node_modules/@lezer/markdown/package.json", "utf8"))
  const message =
    "built-in-rules.ts changes private members: compare them with those of the new version first"
  expect(version, message).toBe("1.8.3")
  expect(dependencies["@lezer/markdown"], message).toBe(version)
})
