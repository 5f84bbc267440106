import type {Socket} from "node:net"
import {Agent, buildConnector, type Dispatcher, Pool, ProxyAgent} from "undici"

/** Callers set their own limits of time: a model may think for longer than any default. */
const noLimits = {headersTimeout: 0, bodyTimeout: 0}

/** Connects through a SOCKS proxy; the proxy looks the names up. */
function socksAgent({protocol, hostname, port, username, password}: URL): Dispatcher {
  const secure = buildConnector({})
  return new Agent({
    ...noLimits,
    async connect(options, done) {
      try {
        const {SocksClient} = await import("socks")
        const {socket} = await SocksClient.createConnection({
          command: "connect",
          proxy: {
            host: hostname.replace(/^\[|\]$/g, ""),
            port: Number(port || 1080),
            type: protocol.startsWith("socks4") ? 4 : 5,
            ...(username && {userId: decodeURIComponent(username), password: decodeURIComponent(password)}),
          },
          destination: {
            host: options.hostname,
            port: Number(options.port || (options.protocol === "https:" ? 443 : 80)),
          },
        })
        if (options.protocol === "https:") secure({...options, httpSocket: socket as Socket}, done)
        else done(null, socket.setNoDelay())
      } catch (error) {
        done(error as Error, null)
      }
    },
  })
}

function createAgent(proxy: string | undefined): Dispatcher {
  if (!proxy) return new Agent(noLimits)
  const address = new URL(proxy)
  if (address.protocol.startsWith("socks")) return socksAgent(address)
  return new ProxyAgent({
    uri: proxy,
    ...noLimits,
    // Most proxies open tunnels to secure servers only.
    proxyTunnel: false,
    // It forgets the limits of connections without a tunnel.
    factory: (origin, options) => new Pool(origin, {...options, ...noLimits}),
  })
}

const agents = new Map<string, Dispatcher>()

/** The agent that keeps the connections through a proxy, or those without one. */
export function agentFor(proxy: string | undefined): Dispatcher {
  const known = agents.get(proxy ?? "")
  if (known) return known
  const agent = createAgent(proxy)
  agents.set(proxy ?? "", agent)
  return agent
}
