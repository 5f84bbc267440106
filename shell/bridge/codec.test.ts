/*
 * Sends values through encode and decode without a socket and compares what comes out. The travel
 * helper imitates how frames arrive, and the table feeds it plain data, marked values, long texts
 * and bytes. Errors, refusals and the sender's untouched value have tests of their own.
 */
import {expect, it} from "vitest"
import {decode, encode} from "./codec"

const travel = (value: unknown) => {
  const frame = encode([value])
  // As the sockets deliver it: text as UTF-8, bytes somewhere in a larger buffer.
  if (typeof frame === "string") return decode(Buffer.from(frame).toString())[0]
  // Three bytes in front give the frame an offset in its buffer, so a decoder that reads from the
  // buffer's start would fail.
  return decode(Buffer.concat([Buffer.from("xyz"), frame]).subarray(3))[0]
}

// Texts of 50,000 characters or more travel behind the JSON, unless half a surrogate pair keeps
// them inside it. The line breaks in the first long text show that only the first break in a frame
// ends the JSON.
it.each([
  ["plain data", {list: [1, "two", null, {three: [true]}], empty: ""}],
  ["what JSON lacks", [undefined, Number.NaN, -Infinity, 12n, new Date(5), new Date(Number.NaN)]],
  [
    "collections",
    new Map<unknown, unknown>([
      ["a", new Set([1, undefined])],
      [{b: 1}, new Map()],
    ]),
  ],
  ["an object that looks like a mark", {$: "date", value: 5, other: {$: undefined}}],
  [
    "bytes beside text",
    {name: "ü", first: new Uint8Array([1, 2]), none: new Uint8Array(), last: [new Uint8Array([3])]},
  ],
  ["half a surrogate pair", "a\ud800b"],
  ["long texts", ["ü\n".repeat(50_000), 1, "x".repeat(60_000), `${"y".repeat(60_000)}\udc00`]],
  ["long texts beside bytes", {text: "中".repeat(70_000), bytes: new Uint8Array([7])}],
])("carries %s", (_name, value) => expect(travel(value)).toEqual(value))

it("keeps an error's message and code", () => {
  const error = Object.assign(new RangeError("No such line"), {code: "ERR_LINE"})
  // The class is lost on the way: a plain Error arrives that carries the name as a property.
  expect(travel(error)).toMatchObject({message: "No such line", name: "RangeError", code: "ERR_LINE"})
})

it("refuses functions and endless structures, and leaves what it sends as it was", () => {
  const loop: {self?: unknown} = {}
  loop.self = loop
  expect(() => encode([() => {}])).toThrow(TypeError)
  // Packing recurses without end here, so the RangeError is the engine's stack overflow.
  expect(() => encode([loop])).toThrow(RangeError)
  const value = {date: new Date(0)}
  encode([value])
  expect(value.date).toBeInstanceOf(Date)
})
