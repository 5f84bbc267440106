import {startTestShell} from "../../shell/test-shell"
import {compare} from "../../testing/bench"
import {relayModelStream} from "./answers"

const SIZE = 5_000_000

/** As providers send them. */
function eventOf(content: string) {
  const choices = [{index: 0, delta: {content}, logprobs: null, finish_reason: null}]
  const event = {
    id: "chatcmpl-8f14e45fceea167a",
    object: "chat.completion.chunk",
    created: 1798812000,
    model: "large-1",
    choices,
  }
  return `data: ${JSON.stringify(event)}\n\n`
}

/** A stream of events whose text has some characters each, and the pieces in which it arrives. */
function makeStream(characters: number, pieceSize: number) {
  const event = eventOf("word ".repeat(characters / 5))
  const events = [...Array.from({length: Math.floor(SIZE / event.length)}, () => event), "data: [DONE]\n\n"]
  const bytes = Buffer.from(events.join(""))
  const pieces: Uint8Array[] = []
  for (let at = 0; at < bytes.length; at += pieceSize) pieces.push(bytes.subarray(at, at + pieceSize))
  return {events, pieces}
}

async function* arriving(pieces: Uint8Array[]) {
  yield* pieces
}

const {shell, openWindow, stop} = await startTestShell()
const window = await openWindow()
await window.evaluate(
  `void desktopBridge.on("frame", () => (globalThis.arrived = (globalThis.arrived ?? 0) + 1))`,
)
let sent = 0
const send = (text: string) => {
  sent++
  shell.bridge.send(window, "frame", {id: "1", type: "data", text})
}
/** Until the page has every frame. */
const arrive = () =>
  window.evaluate(`new Promise(resolve => {
    const look = () => (globalThis.arrived === ${sent} ? resolve() : setTimeout(look))
    look()
  })`)

for (const [name, characters, pieceSize] of [
  ["small events", 5, 16_384],
  ["events of 900,000 characters in pieces of 100", 900_000, 100],
] as const) {
  const {events, pieces} = makeStream(characters, pieceSize)
  await compare({
    name: `Relaying 5 MB, ${name}`,
    async ours() {
      await relayModelStream(arriving(pieces), send)
      await arrive()
    },
    async bare() {
      const decoder = new TextDecoder()
      const texts: string[] = []
      for await (const piece of arriving(pieces)) texts.push(decoder.decode(piece, {stream: true}))
      for (const event of events) send(event)
      await arrive()
    },
    limit: 2,
    rounds: 7,
  })
}
await stop()
process.exit()
