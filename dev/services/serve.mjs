// node dev/services/serve.mjs [PLUGIN …]: plays the maker's online services for a development run.
// It offers the sample plugin and those whose sources are named, and says how to start the application with it.
import {createReadStream, mkdirSync, rmSync, statSync, writeFileSync} from "node:fs"
import {createServer} from "node:http"
import {basename, join, normalize, resolve} from "node:path"
import {outputFolder, root} from "../../scripts/bundles.mjs"
import {packPlugin} from "../../scripts/pack-plugin.mjs"
import {publishPlugin} from "./market.mjs"

const folder = join(outputFolder, "services")
rmSync(folder, {recursive: true, force: true})
mkdirSync(folder, {recursive: true})
for (const source of [
  join(root, "testing/sample-plugin"),
  ...process.argv.slice(2).map(path => resolve(path)),
]) {
  const packed = join(folder, "packages", basename(source))
  await packPlugin(source, packed)
  await publishPlugin(folder, packed)
}

const server = createServer((request, response) => {
  const path = join(folder, normalize(decodeURIComponent(new URL(request.url, "http://localhost").pathname)))
  const file = statSync(path, {throwIfNoEntry: false})
  if (!file?.isFile()) return response.writeHead(404).end()
  response.writeHead(200, {"content-length": file.size})
  createReadStream(path).pipe(response)
})
server.listen(0, "127.0.0.1", () => {
  const address = `http://127.0.0.1:${server.address().port}/`
  const addresses = join(folder, "addresses.json")
  writeFileSync(addresses, JSON.stringify({resourceBases: {global: address, china: address}}, null, 2))
  console.log(`FOLIVANT_SERVICES=${addresses} npm start`)
})
