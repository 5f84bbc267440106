import {expect, it} from "vitest"
import {selectionFaults, texts} from "./selections"

it.each(Object.entries(texts))(
  "all that can be selected is deleted, typed over, cut and pasted back: %s",
  (_name, text) => expect(selectionFaults(text)).toEqual([]),
)
