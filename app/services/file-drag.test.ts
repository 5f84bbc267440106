/*
 * Feeds raw strings to `readInternalFileDrag` through a stub of `getData`: JSON without a name
 * gives null, as does unreadable input.
 */
import {expect, it} from "vitest"
import {readInternalFileDrag} from "./file-drag"

it("reads only drags of its own", () => {
  const drag = (data: string) => readInternalFileDrag({getData: () => data})
  expect(drag('{"path": "/a.md", "name": "a.md"}')).toEqual({path: "/a.md", name: "a.md"})
  for (const data of ["", "/a.md", "null", '{"path": "/a.md"}']) expect(drag(data)).toBeNull()
})
