import {expect, it} from "vitest"
import {report} from "./faults"
import {faultsInPlace} from "./in-place"
import {sources} from "./texts"

it.each(Object.entries(sources))(
  "all that can be selected is copied, cut and pasted back, once and twice: %s",
  (_name, text) => expect(report(faultsInPlace(text))).toEqual([]),
)
