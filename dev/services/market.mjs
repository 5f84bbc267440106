// A plugin market as the maker would publish it: a tree of plain files.
import {createHash} from "node:crypto"
import {copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync} from "node:fs"
import {join} from "node:path"
import {zipPackage} from "../../scripts/pack-plugin.mjs"

const writeJson = (path, value) => writeFileSync(path, JSON.stringify(value, null, 2))

/** Puts a packed plugin into the market below `root`, as the newest release of its id. */
export async function publishPlugin(root, packageFolder) {
  const manifest = JSON.parse(readFileSync(join(packageFolder, "manifest.json"), "utf8"))
  const {id, version, hostApiVersion, minAppVersion, kind, theme, fileIcon} = manifest
  const plugins = join(root, "plugins")
  const release = join(plugins, id, "versions", version)
  mkdirSync(release, {recursive: true})
  for (const name of ["manifest.json", fileIcon, theme?.previewImage])
    if (name && existsSync(join(packageFolder, name)))
      copyFileSync(join(packageFolder, name), join(release, name))
  const archive = await zipPackage(packageFolder)
  writeFileSync(join(release, `${id}-${version}.zip`), archive)
  const sha256 = createHash("sha256").update(archive).digest("hex")
  const size = archive.length
  writeJson(join(plugins, id, "latest.json"), {
    id,
    version,
    sha256,
    size,
    hostApiVersion,
    minAppVersion,
    kind,
    theme,
  })
  const ids = readdirSync(plugins, {withFileTypes: true}).filter(entry => entry.isDirectory())
  writeJson(
    join(plugins, "index.json"),
    ids.map(({name}) => name),
  )
}
