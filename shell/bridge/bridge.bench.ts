/*
 * Measures what the bridge costs compared with a bare WebSocket echo in the same window. Both
 * echoes run in this process, and the page gets one function for each, which the two comparisons
 * call with a short and a very long text. The bare socket has to be open before anything is
 * measured.
 */
import {once} from "node:events"
import type {AddressInfo} from "node:net"
import {type WebSocket, WebSocketServer} from "ws"
import {compare} from "../../testing/bench"
import {startTestShell} from "../test-shell"

const test = await startTestShell()
const window = await test.openWindow()
test.shell.bridge.handle("bench/echo", (_sender, value) => value)

// A page's WebSocket with nothing around it, in the same window.
const server = new WebSocketServer({host: "127.0.0.1", port: 0, maxPayload: 2 ** 30})
await once(server, "listening")
server.on("connection", (socket: WebSocket) => socket.on("message", data => socket.send(String(data))))
const {port} = server.address() as AddressInfo
// The bare function replaces the message listener on each call, so only one question may be under
// way. The repeated text has 48 characters, 12 million in all, cut to 10 million. The last
// expression is a promise, which holds the evaluation until the socket opens.
await window.evaluate(`
  window.socket = new WebSocket("ws://127.0.0.1:${port}")
  window.bare = text => new Promise(resolve => {
    socket.onmessage = event => resolve(event.data)
    socket.send(text)
  })
  window.ours = value => desktopBridge.invoke("bench/echo", value)
  window.longText = "# Überschrift\\n\\nSome text with **marks** and 中文.\\n".repeat(250_000).slice(0, 10_000_000)
  new Promise(resolve => (socket.onopen = () => resolve()))`)

/**
 * The loop runs inside the page, so a whole run costs one evaluation, not one per message.
 */
const repeat = (name: string, argument: string, count: number) => () =>
  window.evaluate(`(async () => { for (let i = 0; i < ${count}; i++) await ${name}(${argument}) })()`)

await compare({
  name: "1000 questions and answers, against a bare WebSocket",
  ours: repeat("ours", `"question"`, 1000),
  bare: repeat("bare", `"question"`, 1000),
  limit: 2,
})
await compare({
  name: "10 million characters there and back, against a bare WebSocket",
  ours: repeat("ours", "longText", 1),
  bare: repeat("bare", "longText", 1),
  limit: 2,
})
server.close()
await test.stop()
process.exit()
