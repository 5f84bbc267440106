/*
 * Tests routing against real servers on this computer, and the parsing of proxy settings on sample
 * texts. The first test sends requests through an HTTP and a SOCKS proxy and checks, by what each
 * proxy noted, which way they took. The second feeds the same rules in three notations to
 * `proxyByRules`. Servers register themselves in a shared list that is emptied after each test.
 */
import {createServer, type Server} from "node:http"
import {
  type AddressInfo,
  connect,
  createServer as createSocketServer,
  type Server as SocketServer,
} from "node:net"
import {afterEach, expect, it, vi} from "vitest"
import {networkFetch, routeKind} from "./index"
import {environmentRules, macRules, proxyByRules, windowsRules} from "./system-proxy"

const servers: (Server | SocketServer)[] = []
const listen = async <Kind extends Server | SocketServer>(server: Kind) => {
  servers.push(server)
  // Port 0 lets the system pick a free one, so tests can't collide on a fixed port.
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  return `127.0.0.1:${(server.address() as AddressInfo).port}`
}

afterEach(() => {
  vi.unstubAllEnvs()
  // `splice(0)` empties the list as it hands the servers over, so none is closed twice.
  for (const server of servers.splice(0)) {
    // Kept-alive connections would hold an HTTP server open after `close`. Plain socket servers
    // lack this method.
    if ("closeAllConnections" in server) server.closeAllConnections()
    server.close()
  }
})

/** A server that answers with what it is asked for, and a proxy that says whom it passed on to. */
async function startPair() {
  const target = await listen(createServer((request, response) => response.end(`page ${request.url}`)))
  const passed: string[] = []
  const proxy = createServer((request, response) => {
    // A request sent to a proxy without a tunnel carries the whole address, not just the path.
    passed.push(request.url!)
    response.end("by proxy")
  })
  // Handles tunnels, where the request names only "host:port". The host is ignored: everything
  // leads to this computer.
  proxy.on("connect", (request, socket, head) => {
    passed.push(request.url!)
    const upstream = connect(Number(request.url!.split(":")[1]), "127.0.0.1", () => {
      socket.write("HTTP/1.1 200 OK\r\n\r\n")
      // Bytes that arrived together with the CONNECT request belong to the tunnel and must go
      // first.
      upstream.write(head)
      upstream.pipe(socket).pipe(upstream)
    })
    socket.on("error", () => upstream.destroy())
    upstream.on("error", () => socket.destroy())
  })
  return {target, proxy: await listen(proxy), passed}
}

/** Speaks as much of SOCKS 4 and 5 as a client needs to connect to a port of this computer. */
const socksProxy = (used: number[]) =>
  createSocketServer(socket => {
    const pass = (port: number, ready: Buffer) => {
      const upstream = connect(port, "127.0.0.1", () => {
        socket.write(ready)
        upstream.pipe(socket).pipe(upstream)
      })
      socket.on("error", () => upstream.destroy())
      upstream.on("error", () => socket.destroy())
    }
    socket.once("data", hello => {
      // The first byte is the protocol's version, which the test later compares.
      used.push(hello[0]!)
      // SOCKS 4 asks in one message with the port in bytes 2 and 3; 90 means granted.
      if (hello[0] === 4) return pass(hello.readUInt16BE(2), Buffer.from([0, 90, 0, 0, 0, 0, 0, 0]))
      // SOCKS 5 first agrees on a login, here none, and only then receives the wish, whose last
      // two bytes are the port.
      socket.write(Buffer.from([5, 0]))
      socket.once("data", wish =>
        pass(wish.readUInt16BE(wish.length - 2), Buffer.from([5, 0, 0, 1, 0, 0, 0, 0, 0, 0])),
      )
    })
  })

it("goes through the chosen proxy, and reaches this computer directly under the system's rules", async () => {
  const {target, proxy, passed} = await startPair()
  const read = async (choice: Parameters<typeof routeKind>[1]) =>
    (await networkFetch(`http://${target}/a`, {proxy: choice})).text()

  vi.stubEnv("HTTP_PROXY", `http://${proxy}`)
  expect(await read({mode: "system"})).toBe("page /a")
  expect(await read({mode: "direct"})).toBe("page /a")
  expect(passed).toEqual([])

  // A custom proxy has no such exemption, so this request does arrive there.
  await read({mode: "custom", url: `http://${proxy}`})
  expect(passed).toEqual([`http://${target}/a`])
  // Without a choice the system's rules apply, here the stubbed variable.
  expect(await routeKind("http://example.org/")).toBe("HTTP")
  expect(await routeKind(`http://${target}/`)).toBe("DIRECT")

  const used: number[] = []
  const socks = await listen(socksProxy(used))
  expect(await read({mode: "custom", url: `socks4://${socks}`})).toBe("page /a")
  expect(await read({mode: "custom", url: `socks5://${socks}`})).toBe("page /a")
  expect(used).toEqual([4, 5])
})

it("reads the rules of environment and desktops", () => {
  // Each source names a proxy for https alone, so a plain http address stays direct. The disabled
  // HTTP entry and the ftp entry must have no effect.
  const rulesOf = {
    environment: environmentRules({https_proxy: "proxy.example:8080", NO_PROXY: ".inner.example, 10.0.0.1"}),
    mac: macRules(`<dictionary> {
  ExceptionsList : <array> {
    0 : *.inner.example
    1 : 10.0.0.1
  }
  HTTPEnable : 0
  HTTPSEnable : 1
  HTTPSPort : 8080
  HTTPSProxy : proxy.example
}`),
    windows: windowsRules(`
    ProxyEnable    REG_DWORD    0x1
    ProxyServer    REG_SZ    https=proxy.example:8080;ftp=other:1
    ProxyOverride    REG_SZ    *.inner.example;10.0.0.1;<local>
`),
  }
  for (const [name, rules] of Object.entries(rulesOf)) {
    const proxy = (address: string) => proxyByRules(rules, new URL(address))
    expect(proxy("https://notes.example/x"), name).toBe("http://proxy.example:8080")
    for (const direct of [
      "http://notes.example/",
      "https://a.inner.example/",
      "https://10.0.0.1/",
      "https://127.0.0.1:11434/",
      "https://localhost/",
      "https://[::1]/",
    ])
      expect(proxy(direct), `${name}: ${direct}`).toBeUndefined()
  }
  // A switched-off proxy stays in the registry, so `ProxyEnable` decides: 0x0 reads as 0 and the
  // server is ignored.
  expect(
    windowsRules("    ProxyEnable    REG_DWORD    0x0\n    ProxyServer    REG_SZ    proxy:1\n").all,
  ).toBeUndefined()
})
