import {serviceBase, serviceConfig} from "../../config/folivant-services"
import type {ServiceRegion} from "../../packages/core/channels/region"

/** Where a run from the sources reports to, once it has any online services: the stand-in for them. */
const DEVELOPMENT_ADDRESS = "http://127.0.0.1:17865"

const isThisComputer = (host: string) => ["127.0.0.1", "localhost", "[::1]"].includes(host)
const isPrivateAddress = (host: string) =>
  /^(?:10(?:\.\d+){3}|172\.(?:1[6-9]|2\d|3[01])(?:\.\d+){2}|192\.168(?:\.\d+){2})$/.test(host)

function addressOf(region: ServiceRegion, isPackaged: boolean): string {
  const {serviceBases} = serviceConfig
  if (!serviceBases[region === "china" ? "china" : "global"]) return ""
  return isPackaged ? serviceBase(region) : DEVELOPMENT_ADDRESS
}

const withoutSlash = (address: string) => address.replace(/\/$/, "")

/** Whether a consent holds for an address. Who gave theirs to the maker's former address means the maker. */
export function coversEndpoint(consentEndpoint: unknown, endpoint: string): boolean {
  const {legacyBackendOrigin, serviceBases} = serviceConfig
  if (consentEndpoint === endpoint) return true
  return (
    legacyBackendOrigin !== "" &&
    consentEndpoint === legacyBackendOrigin &&
    endpoint === withoutSlash(serviceBases.global)
  )
}

/** The address that usage statistics go to; empty when there is none that may be used. */
export function telemetryEndpoint(region: ServiceRegion, isPackaged: boolean): string {
  const {FOLIVANT_TELEMETRY_URL, FOLIVANT_ALLOW_LOCAL_HTTP} = process.env
  const candidate = FOLIVANT_TELEMETRY_URL || addressOf(region, isPackaged)
  if (!URL.canParse(candidate)) return ""
  const {protocol, hostname, username, password, search, hash, href} = new URL(candidate)
  if (username || password || search || hash) return ""
  const mayBePlain =
    isThisComputer(hostname) || (FOLIVANT_ALLOW_LOCAL_HTTP === "1" && isPrivateAddress(hostname))
  if (protocol !== "https:" && !(protocol === "http:" && mayBePlain)) return ""
  return withoutSlash(href)
}
