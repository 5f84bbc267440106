/** Whether a plugin or a theme can run in this build. Host and windows decide by the same rules. */

/** The part of a manifest that the rules read. */
export interface CompatibilityManifest {
  id?: string
  kind?: string
  minAppVersion?: string | null
  hostApiVersion?: unknown
  theme?: {apiVersion?: unknown}
}

/** Versions of the document-style interface that this build understands. */
export const SUPPORTED_THEME_API_VERSIONS: readonly number[] = Object.freeze([1])

const OLDEST_PLUGIN_APP_VERSION = "0.6.5"

export interface ThemeCompatibility {
  compatible: boolean
  /** The version that the theme declares, or null when it declares none that is valid. */
  requiredThemeApi: number | null
  supportedThemeApis: readonly number[]
  /** What would help. */
  action: "" | "update-app" | "update-theme"
}

export interface PluginCompatibility extends Partial<ThemeCompatibility> {
  compatible: boolean
  minimumVersion: string
  /** The first check that failed. */
  reason: "" | "host-api" | "app-version" | "theme-api"
}

interface Version {
  numbers: number[]
  prerelease: string[]
}

const versionPattern = /^(0|[1-9]\d*)\.(0|[1-9]\d*)\.(0|[1-9]\d*)(?:-([0-9A-Za-z.-]+))?(?:\+[0-9A-Za-z.-]+)?$/

function parseVersion(text: unknown): Version | undefined {
  const match = typeof text === "string" ? versionPattern.exec(text) : null
  if (!match) return undefined
  return {numbers: match.slice(1, 4).map(Number), prerelease: match[4]?.split(".") ?? []}
}

/** Positive when a is newer, in the order of Semantic Versioning. */
function comparePrerelease(a: string[], b: string[]): number {
  if (!a.length || !b.length) return b.length - a.length
  const isNumeric = (text: string) => /^\d+$/.test(text)
  for (let index = 0; index < Math.max(a.length, b.length); index++) {
    const [mine, other] = [a[index], b[index]]
    if (mine === other) continue
    if (mine === undefined || other === undefined) return mine === undefined ? -1 : 1
    if (isNumeric(mine) && isNumeric(other)) {
      if (Number(mine) !== Number(other)) return Number(mine) - Number(other)
    } else if (isNumeric(mine) !== isNumeric(other)) return isNumeric(mine) ? -1 : 1
    else return mine < other ? -1 : 1
  }
  return 0
}

/** Whether version a is b or newer. False when either is no version. */
export function isHostVersionAtLeast(a: unknown, b: unknown): boolean {
  const [mine, other] = [parseVersion(a), parseVersion(b)]
  if (!mine || !other) return false
  for (const [index, number] of mine.numbers.entries()) {
    const difference = number - other.numbers[index]!
    if (difference) return difference > 0
  }
  return comparePrerelease(mine.prerelease, other.prerelease) >= 0
}

export const isThemeApiVersion = (value: unknown): value is number =>
  Number.isSafeInteger(value) && (value as number) > 0

export function themeCompatibility(manifest: CompatibilityManifest): ThemeCompatibility {
  const declared = manifest.theme?.apiVersion
  const requiredThemeApi = isThemeApiVersion(declared) ? declared : null
  const compatible = requiredThemeApi !== null && SUPPORTED_THEME_API_VERSIONS.includes(requiredThemeApi)
  const isNewer = requiredThemeApi !== null && requiredThemeApi > Math.max(...SUPPORTED_THEME_API_VERSIONS)
  const action = compatible ? "" : isNewer ? "update-app" : "update-theme"
  return {compatible, requiredThemeApi, supportedThemeApis: SUPPORTED_THEME_API_VERSIONS, action}
}

export function pluginCompatibility(
  manifest: CompatibilityManifest,
  appVersion: string,
): PluginCompatibility {
  const minimumVersion = manifest.minAppVersion ?? OLDEST_PLUGIN_APP_VERSION
  const fitsHost = manifest.hostApiVersion === undefined || manifest.hostApiVersion === 1
  const fitsVersion = isHostVersionAtLeast(appVersion, minimumVersion)
  const theme = manifest.kind === "theme" ? themeCompatibility(manifest) : undefined
  const reason = !fitsHost
    ? "host-api"
    : !fitsVersion
      ? "app-version"
      : theme?.compatible === false
        ? "theme-api"
        : ""
  const result: PluginCompatibility = {compatible: !reason, minimumVersion, reason}
  return theme ? {...theme, ...result, action: fitsHost && fitsVersion ? theme.action : "update-app"} : result
}

/** One sentence for the user; empty when the plugin is compatible. */
export function pluginCompatibilityMessage(manifest: CompatibilityManifest, appVersion: string): string {
  const {compatible, reason, minimumVersion, requiredThemeApi, supportedThemeApis, action} =
    pluginCompatibility(manifest, appVersion)
  if (compatible) return ""
  if (reason === "theme-api") {
    const required = requiredThemeApi ?? "a declared version"
    const help = action === "update-app" ? "Update Folivant." : "Update the theme."
    return `Theme ${manifest.id} requires document-style API ${required}; supported: ${supportedThemeApis?.join(", ")}. ${help}`
  }
  return `Plugin ${manifest.id} requires Folivant >= ${minimumVersion} and host API 1 (current ${appVersion || "unknown"})`
}
