/*
 * Drives the bridge from both ends: handlers and listeners are registered in this process, and
 * scripts evaluated in a real page call them. One shell serves all tests and handlers stay
 * registered, so each test uses channel names of its own. The cases cover answers and errors,
 * order, messages that wait for a listener, and refused connections.
 */
import {afterAll, beforeAll, expect, it} from "vitest"
import {WebSocket} from "ws"
import {startTestShell, type TestShell, until} from "../test-shell"
import type {ShellWindow} from "../types"

let test: TestShell
let window: ShellWindow
beforeAll(async () => {
  test = await startTestShell()
  window = await test.openWindow()
})
afterAll(() => test?.stop())

it("answers the page that asks, with the host's own errors", async () => {
  const {bridge} = test.shell
  bridge.handle("add", (sender, a, b) => `${sender.id}: ${Number(a) + Number(b)}`)
  bridge.handle("fail", async () => {
    throw Object.assign(new Error("The disk is full"), {code: "ENOSPC"})
  })
  expect(() => bridge.handle("add", () => 0)).toThrow(/already/)
  expect(await window.evaluate(`desktopBridge.invoke("add", 1, 2)`)).toBe(`${window.id}: 3`)
  // Turns the rejection into plain data, so that the message and the code can both be compared.
  const caught = `.catch(error => [error.message, error.code])`
  expect(await window.evaluate(`desktopBridge.invoke("fail")${caught}`)).toEqual([
    "The disk is full",
    "ENOSPC",
  ])
  expect(await window.evaluate(`desktopBridge.invoke("nobody")${caught}`)).toEqual([
    `Nothing answers "nobody"`,
    "NO_HANDLER",
  ])
})

it("keeps the order of everything, in both directions", async () => {
  const {bridge} = test.shell
  const heard: unknown[] = []
  bridge.on("count", (_sender, value) => heard.push(value))
  // The notice is sent just before the handler returns, and the answer leaves at least one promise
  // step later. The page must therefore see "notice" first, and the list must already hold all 500
  // numbers, since their frames came before the question.
  bridge.handle("counted", async sender => {
    await null
    bridge.send(sender, "before")
    return heard
  })
  const order = await window.evaluate(`(async () => {
    const order = []
    desktopBridge.on("before", () => order.push("notice"))
    for (let i = 0; i < 500; i++) desktopBridge.send("count", i)
    order.push(await desktopBridge.invoke("counted"))
    return order
  })()`)
  expect(order).toEqual(["notice", Array.from({length: 500}, (_, index) => index)])
})

it("keeps messages for a page that does not listen yet, and for the page after this one", async () => {
  const other = test.shell.windows.create({title: "Later", bounds: {x: 0, y: 0, width: 300, height: 200}})
  // No page has connected yet, so this waits in the window's line until one does.
  test.shell.bridge.send(other, "news", "first")
  await other.loadPage("../shell/blank.html")
  test.shell.bridge.send(other, "news", "second")
  // The push returns the new length, so the promise resolves at the second message, with the token
  // that the subscription gave.
  const listen = `new Promise(resolve => {
    const news = []
    const token = desktopBridge.on("news", (_event, text) => news.push(text) === 2 && resolve([token, ...news]))
  })`
  expect(await other.evaluate(listen)).toEqual(["news#1", "first", "second"])
  const left: string[] = []
  other.onPageLeft(() => left.push("left"))
  test.shell.bridge.on("hello", () => left.push("hello"))
  // The trailing zero is the evaluation's result, in place of whatever the send returns.
  await other.evaluate(`desktopBridge.send("hello"), 0`)
  await other.reload()
  await other.evaluate(`desktopBridge.send("hello"), 0`)
  // Notices have no answer to wait for, so the test polls until all three entries are in.
  await until(() => left.length === 3)
  // A new document's socket stays paused until the old one has closed, which puts "left" between
  // the two greetings.
  expect(left).toEqual(["hello", "left", "hello"])
})

it("answers nobody but the pages of its windows", async () => {
  const address = test.shell.bridge.address(window)
  const knock = (url: string, origin: string) =>
    new Promise<string>(resolve => {
      const socket = new WebSocket(url, {origin})
      socket.on("open", () => resolve("open")).on("error", error => resolve(error.message))
    })
  // Each attempt gets one thing wrong: first the right secret with a foreign origin, then the
  // right origin with a wrong secret. Both must match for a connection.
  expect(await knock(address, "https://example.org")).toMatch(/401/)
  expect(await knock(new URL("/guess", address).href, "file://")).toMatch(/401/)
  // A frame inside the window's own page gets no bridge, even when it shows an application page.
  expect(
    await window.evaluate(`new Promise(resolve => {
      const frame = document.createElement("iframe")
      frame.onload = () => resolve(typeof frame.contentWindow.desktopBridge)
      frame.src = "blank.html"
      document.body.append(frame)
    })`),
  ).toBe("undefined")
})
