import {readdirSync} from "node:fs"
import {join, relative, resolve, sep} from "node:path"
import {codedError} from "../../packages/core"

/** In bytes. */
export const LARGEST_ARCHIVE = 200 * 2 ** 20

export const invalidPackage = (message: string) => codedError("PACKAGE_INVALID", message)

/**
 * The place of a package's file, given by its path with "/" separators. Whatever would lie outside the package
 * is refused; a folder may end in "/".
 */
export function resolvePluginPath(root: string, path: string): string {
  const isPlain =
    path !== "" &&
    !path.includes("\\") &&
    !path.split("/").some(segment => segment === "." || segment === "..")
  if (!isPlain) throw invalidPackage("Invalid plugin path")
  const base = resolve(root)
  const resolved = resolve(base, path)
  if (!resolved.startsWith(base + sep)) throw invalidPackage("Plugin path escapes root")
  return resolved
}

/** The paths of all files below a folder, with "/" separators, in the order of their characters. */
export function listPluginFiles(root: string): string[] {
  const files: string[] = []
  const walk = (folder: string) => {
    for (const entry of readdirSync(folder, {withFileTypes: true})) {
      const path = join(folder, entry.name)
      if (entry.isDirectory()) walk(path)
      else if (entry.isFile()) files.push(relative(root, path).replaceAll(sep, "/"))
      else throw invalidPackage("Plugin symlinks are not supported")
    }
  }
  walk(root)
  return files.sort()
}
