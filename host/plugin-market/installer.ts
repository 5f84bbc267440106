import {randomUUID} from "node:crypto"
import {rm} from "node:fs/promises"
import {join} from "node:path"
import {codedError, whenReleased} from "../../packages/core"
import {type CompatibilityManifest, isPluginId, pluginCompatibilityMessage} from "../../packages/plugin-core"
import {type CheckPackage, replaceFolder} from "../plugin-packages"
import {failure} from "./texts"

interface InstallerOptions {
  appVersion: string
  /** The folder of installed plugins, ready for use. */
  folder(): Promise<string>
  checkPackage: CheckPackage
}

/** What a downloaded archive has to hold. */
interface ExpectedPackage {
  id: string
  version: string
}

/** The only way by which packages from outside come into the folder of installed plugins, and leave it. */
export class PluginInstaller {
  /** Ids of plugins that are being fetched from the market. */
  readonly downloading = new Set<string>()
  private readonly installing = new Set<string>()

  constructor(readonly options: InstallerOptions) {}

  assertCompatible(manifest: CompatibilityManifest) {
    const message = pluginCompatibilityMessage(manifest, this.options.appVersion)
    if (message) throw codedError("PACKAGE_INCOMPATIBLE", message)
  }

  /**
   * Unpacks and checks an archive beside the installed plugins, and only then puts it into its place. After a
   * failure everything is as before.
   * @param archive its bytes, which are gone afterwards, or its path
   */
  async install(archive: Uint8Array<ArrayBuffer> | string, expected?: ExpectedPackage): Promise<string> {
    const folder = await this.options.folder()
    const pending = join(folder, `.import.pending-${randomUUID()}`)
    try {
      const {manifest} = await this.options.checkPackage({archive, folder: pending})
      const {id, version} = manifest
      if (expected && (expected.id !== id || expected.version !== version))
        throw codedError("PACKAGE_INVALID", "Package identity mismatch")
      this.assertCompatible(manifest)
      if (!expected && this.downloading.has(id)) throw failure("downloading", id)
      if (this.installing.has(id)) throw failure("installing", id)
      this.installing.add(id)
      try {
        await replaceFolder(join(folder, id), pending, join(folder, `.${id}.old-${Date.now()}`))
      } finally {
        this.installing.delete(id)
      }
      return id
    } finally {
      await rm(pending, {recursive: true, force: true}).catch(() => {})
    }
  }

  async remove(id: unknown) {
    if (!isPluginId(id)) throw new Error("Invalid plugin ID")
    const folder = join(await this.options.folder(), id)
    await whenReleased(() => rm(folder, {recursive: true, force: true}))
  }
}
