import {execFile} from "node:child_process"
import {promisify} from "node:util"

const run = promisify(execFile)

/** The proxies that a desktop or an environment names, by the scheme of the addresses that they serve. */
interface ProxyRules {
  http?: string
  https?: string
  /** For every scheme without one of its own. */
  all?: string
  /** Hosts that are reached without a proxy: names, endings (".example", "*.example") or "*". */
  except: string[]
}

const withScheme = (address: string, scheme: string) =>
  /^[a-z][a-z\d+.-]*:\/\//i.test(address) ? address : `${scheme}://${address}`

const listOf = (text: string | undefined, separator: RegExp) =>
  (text ?? "")
    .split(separator)
    .map(entry => entry.trim().toLowerCase())
    .filter(Boolean)

/** The variables that programs agree on, in either letter case. */
export function environmentRules(environment: NodeJS.ProcessEnv): ProxyRules {
  const read = (name: string) => {
    const value = environment[name] || environment[name.toUpperCase()]
    return value && withScheme(value, "http")
  }
  return {
    http: read("http_proxy"),
    https: read("https_proxy"),
    all: read("all_proxy"),
    except: listOf(environment.no_proxy || environment.NO_PROXY, /[\s,]+/),
  }
}

/** Reads what `scutil --proxy` prints on macOS. */
export function macRules(printed: string): ProxyRules {
  const value = (name: string) => new RegExp(`^\\s*${name} : (.*)$`, "m").exec(printed)?.[1]?.trim()
  const proxy = (name: string, scheme: string) =>
    value(`${name}Enable`) === "1"
      ? `${scheme}://${value(`${name}Proxy`)}:${value(`${name}Port`)}`
      : undefined
  const exceptions = /ExceptionsList : <array> \{([^}]*)\}/.exec(printed)?.[1] ?? ""
  return {
    http: proxy("HTTP", "http"),
    https: proxy("HTTPS", "http"),
    all: proxy("SOCKS", "socks5"),
    except: [...exceptions.matchAll(/^\s*\d+ : (.+)$/gm)].map(([, host]) => host!.trim().toLowerCase()),
  }
}

/** Reads what `reg query` prints of the Internet settings on Windows. */
export function windowsRules(printed: string): ProxyRules {
  const value = (name: string) =>
    new RegExp(`^\\s*${name}\\s+REG_\\w+\\s+(.*)$`, "m").exec(printed)?.[1]?.trim()
  const server = value("ProxyServer")
  if (!server || Number(value("ProxyEnable") ?? 0) === 0) return {except: []}
  const except = listOf(value("ProxyOverride"), /;/)
  if (!server.includes("=")) return {all: withScheme(server, "http"), except}
  const named = Object.fromEntries(server.split(";").map(entry => entry.trim().split("=", 2)))
  return {
    http: named.http && withScheme(named.http, "http"),
    https: named.https && withScheme(named.https, "http"),
    all: named.socks && withScheme(named.socks, "socks4"),
    except,
  }
}

async function desktopRules(): Promise<ProxyRules> {
  try {
    if (process.platform === "darwin") return macRules((await run("scutil", ["--proxy"])).stdout)
    if (process.platform === "win32") {
      const key = "HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings"
      return windowsRules((await run("reg", ["query", key], {windowsHide: true})).stdout)
    }
  } catch {
    // A desktop that can't be asked names no proxy.
  }
  return {except: []}
}

const rememberedFor = 30_000
let desktop: {read: Promise<ProxyRules>; at: number} | undefined

/** The environment's variables come before the desktop's own settings. */
export async function systemRules(): Promise<ProxyRules> {
  const environment = environmentRules(process.env)
  if (environment.http || environment.https || environment.all) return environment
  if (!desktop || Date.now() - desktop.at > rememberedFor) desktop = {read: desktopRules(), at: Date.now()}
  return desktop.read
}

const isOwnComputer = (host: string) =>
  host === "localhost" || host.endsWith(".localhost") || host === "[::1]" || /^127(\.\d+){3}$/.test(host)

/** The proxy that serves an address, if any. This computer's own services are never reached through one. */
export function proxyByRules(rules: ProxyRules, {protocol, hostname, port}: URL): string | undefined {
  if (isOwnComputer(hostname)) return
  const address = `${hostname}:${port || (protocol === "https:" ? 443 : 80)}`
  const isExcepted = rules.except.some(entry => {
    if (entry === "*") return true
    if (entry === "<local>") return !hostname.includes(".")
    const name = entry.replace(/^\*?\./, "")
    return [hostname, address].some(host => host === name || host.endsWith(`.${name}`))
  })
  if (isExcepted) return
  return (protocol === "https:" ? rules.https : rules.http) ?? rules.all
}
