import {codedError} from "../../packages/core"
import type {ServiceRegion} from "../../packages/core/channels/region"
import {isPluginId, isPluginVersion} from "../../packages/plugin-core"
import {NO_ONLINE_SERVICES, serviceConfig} from "./service-config"

const assetPattern = /^(?!\.{1,2}$)[\w.-]+$/
const installerPattern = /^Folivant-.+\.(?:exe|dmg|AppImage|zip|tar\.gz)$/i

/** Accepts the older names of the regions too. */
export function normalizeRegion(value: unknown): ServiceRegion {
  if (value === "china" || value === "gitee") return "china"
  if (value === "github" || value === "global") return "github"
  throw new Error("Invalid service region")
}

/** An address that is not set stops its user with a plain message instead of a malformed request. */
function configured(value: string): string {
  if (!value) throw codedError("NOT_CONFIGURED", NO_ONLINE_SERVICES)
  return value
}

const ofRegion = (bases: {global: string; china: string}, region: ServiceRegion) =>
  configured(normalizeRegion(region) === "china" ? bases.china : bases.global)

export const serviceBase = (region: ServiceRegion) => ofRegion(serviceConfig.serviceBases, region)
export const resourceBase = (region: ServiceRegion) => ofRegion(serviceConfig.resourceBases, region)

function checkPath(path: unknown, message: string): string {
  const isSafe =
    typeof path === "string" &&
    /^(?!\/)[\w./-]*$/.test(path) &&
    !path.split("/").some(segment => segment === "." || segment === "..")
  if (!isSafe) throw new Error(message)
  return path
}

/** The path below the region's service interface. */
export function serviceUrl(region: ServiceRegion, path = ""): string {
  const checked = checkPath(path, "Invalid service path")
  return new URL(checked, serviceBase(region)).href
}

/** The path below the region's downloads. */
export function resourceUrl(region: ServiceRegion, path: string): string {
  const checked = checkPath(path, "Invalid service path")
  return new URL(checked, resourceBase(region)).href
}

export function websiteUrl(path = ""): string {
  const checked = checkPath(path, "Invalid website path")
  return new URL(checked, configured(serviceConfig.websiteBase)).href
}

/** Path of a plugin file: the index, a plugin's latest record, or an asset of one version. */
export function pluginAssetPath(id?: string, version?: string, asset?: string): string {
  if (id !== undefined && !isPluginId(id)) throw new Error("Invalid plugin ID")
  if (version !== undefined && !isPluginVersion(version)) throw new Error("Invalid plugin version")
  if (asset !== undefined && !assetPattern.test(asset)) throw new Error("Invalid plugin asset")
  if (id === undefined) return "index.json"
  if (version === undefined) return `${id}/latest.json`
  if (asset === undefined) throw new Error("Missing plugin asset")
  return `${id}/versions/${version}/${asset}`
}

export const pluginAssetUrl = (region: ServiceRegion, id?: string, version?: string, asset?: string) =>
  resourceUrl(region, `plugins/${pluginAssetPath(id, version, asset)}`)

const mirrorFolder = (repository: string) => repository.slice(repository.indexOf("/") + 1)

/** The other address at which a plugin file may be published. */
export function pluginReleaseUrl(
  region: ServiceRegion,
  id?: string,
  version?: string,
  asset?: string,
): string {
  const path = pluginAssetPath(id, version, asset)
  const {chinaMirrorOrigin, githubOrigin, githubRawOrigin, pluginRepository} = serviceConfig
  const repository = configured(pluginRepository)
  if (normalizeRegion(region) === "china")
    return `${configured(chinaMirrorOrigin)}/${mirrorFolder(repository)}/plugins/${path}`
  if (asset === undefined || version === undefined)
    return `${configured(githubRawOrigin)}/${repository}/main/plugins/${path}`
  const tag = encodeURIComponent(`${id}/v${version}`)
  return `${configured(githubOrigin)}/${repository}/releases/download/${tag}/${encodeURIComponent(asset)}`
}

export function installerUrl(region: ServiceRegion, version: string, fileName: string): string {
  const isValid = isPluginVersion(version) && assetPattern.test(fileName) && installerPattern.test(fileName)
  if (!isValid) throw new Error("Invalid installer")
  return resourceUrl(region, `downloads/v${version}/${fileName}`)
}

/** Where installers of a version have been published. */
function installerPrefixes(version: string): string[] {
  const {
    serviceBases,
    resourceBases,
    githubOrigin,
    releaseRepository,
    formerReleaseRepository,
    chinaMirrorOrigin,
    legacyBackendOrigin,
  } = serviceConfig
  const below = (base: string, path: string) => (base ? [base + path] : [])
  return [
    ...[releaseRepository, formerReleaseRepository]
      .filter(Boolean)
      .flatMap(repository => below(githubOrigin, `/${repository}/releases/download/v${version}/`)),
    ...below(chinaMirrorOrigin, `/${mirrorFolder(releaseRepository)}/v${version}/`),
    ...below(legacyBackendOrigin, `/releases/v${version}/`),
    ...below(legacyBackendOrigin, "/github/releases/assets/"),
    ...Object.values(serviceBases).flatMap(base => below(base, `resources/downloads/v${version}/`)),
    ...Object.values(resourceBases).flatMap(base => below(base, `downloads/v${version}/`)),
  ]
}

/**
 * Moves the address of an installer into the given region. Every address that is not one of the known places
 * of that version comes back unchanged.
 */
export function rewriteInstallerUrl(region: ServiceRegion, address: string, version: string): string {
  if (typeof address !== "string" || !isPluginVersion(version) || !URL.canParse(address)) return address
  const url = new URL(address)
  const isKnown =
    url.protocol === "https:" &&
    !url.username &&
    !url.password &&
    installerPrefixes(version).some(prefix => address.startsWith(prefix))
  if (!isKnown) return address
  try {
    const fileName = decodeURIComponent(url.pathname.slice(url.pathname.lastIndexOf("/") + 1))
    return installerUrl(region, version, fileName)
  } catch {
    return address
  }
}
