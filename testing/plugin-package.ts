import {mkdir, writeFile} from "node:fs/promises"
import {dirname, join} from "node:path"
import {writeChecksums} from "../scripts/pack-plugin.mjs"

/** Writes a small plugin package, as the packer would. */
export async function writePackage(
  folder: string,
  manifest: Record<string, unknown> = {},
  files: Record<string, string | Uint8Array> = {},
) {
  const whole = {
    id: "sample",
    name: "Sample",
    version: "1.2.0",
    packageFormat: "folivant-plugin-v1",
    runtimeEntry: "plugin.js",
    hostApiVersion: 1,
    supportedExtensions: [],
    ...manifest,
  }
  const all = {"manifest.json": JSON.stringify(whole), "plugin.js": "// views", ...files}
  for (const [name, content] of Object.entries(all)) {
    await mkdir(dirname(join(folder, name)), {recursive: true})
    await writeFile(join(folder, name), content)
  }
  writeChecksums(folder)
}

/** What a manifest says of a backend; its script is "backend.cjs". */
export const withBackend = {
  backendEntry: "backend.cjs",
  backendApiVersion: 1,
  permissions: ["node-runtime"],
}
