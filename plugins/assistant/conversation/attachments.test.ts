/*
 * Checks that readAttachment rejects a file for its type, for being empty and for its size, each
 * with its own message.
 */
import {expect, it} from "vitest"
import {textsFor} from "../texts"
import {readAttachment} from "./attachments"

// Each row breaks one rule only; the last is one byte over the limit.
it.each([
  ["text/plain", 1, "Only pictures"],
  ["image/png", 0, "empty"],
  ["application/pdf", 9_000_001, "too large"],
])("refuses what no service takes: %s of %i bytes", async (type, size, reason) => {
  const file = new File([new Uint8Array(size)], "file", {type})
  await expect(readAttachment(file, textsFor("en"))).rejects.toThrow(reason)
})
