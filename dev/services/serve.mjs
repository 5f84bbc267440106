// node dev/services/serve.mjs [PLUGIN …]: plays the maker's online services for a development run.
// It offers the sample plugin and those whose sources are named, and says how to start the application with it.
import {createReadStream, mkdirSync, rmSync, statSync, writeFileSync} from "node:fs"
import {createServer} from "node:http"
import {basename, join, normalize, resolve} from "node:path"
import {outputFolder, root} from "../../scripts/bundles.mjs"
import {packPlugin} from "../../scripts/pack-plugin.mjs"
import {publishPlugin} from "./market.mjs"
import {createOnlineServices} from "./online.mjs"
import {handleProvider} from "./provider.mjs"

/**
 * The folder is emptied at each start, so what an earlier run packed or published there is no
 * longer offered.
 */
const folder = join(outputFolder, "services")
rmSync(folder, {recursive: true, force: true})
mkdirSync(folder, {recursive: true})
// Sources are taken one after another, the sample first. Named paths count from the folder where
// the command runs. Each one is packed before it is published, as publishing reads the packed
// copy.
for (const source of [
  join(root, "testing/sample-plugin"),
  ...process.argv.slice(2).map(path => resolve(path)),
]) {
  // Only the last part of the path names the packed folder, so sources need different folder names
  // to stay apart.
  const packed = join(folder, "packages", basename(source))
  await packPlugin(source, packed)
  await publishPlugin(folder, packed)
}

/** Where runs from the sources send their statistics. */
const port = 17865
const address = `http://127.0.0.1:${port}/`
const online = createOnlineServices(address)

async function sendFile(request, response) {
  const path = join(folder, normalize(decodeURIComponent(new URL(request.url, address).pathname)))
  // A missing entry gives undefined here instead of an exception, so missing files and folders
  // both end in the 404 below.
  const file = statSync(path, {throwIfNoEntry: false})
  if (!file?.isFile()) return response.writeHead(404).end()
  response.writeHead(200, {"content-length": file.size})
  createReadStream(path).pipe(response)
}

const server = createServer(async (request, response) => {
  // Remembers how many reports there were, so that only later ones are printed: with 2 before and
  // 3 after, just the third.
  const known = online.reports.length
  // The handlers are asked in turn, and the second only if the first didn't answer. Files come
  // last because sendFile answers whatever is left, if need be with a 404.
  const isAnswered = (await online.handle(request, response)) || (await handleProvider(request, response))
  if (!isAnswered) await sendFile(request, response)
  for (const report of online.reports.slice(known)) console.log("Usage report", JSON.stringify(report))
})
// The addresses are written and the start command is printed only once the server listens. Both
// regions point to this one server.
server.listen(port, "127.0.0.1", () => {
  const bases = {global: address, china: address}
  const services = {global: `${address}v1/`, china: `${address}v1/`}
  const addresses = join(folder, "addresses.json")
  const config = {websiteBase: address, serviceBases: services, resourceBases: bases}
  writeFileSync(addresses, JSON.stringify(config, null, 2))
  console.log(`FOLIVANT_SERVICES=${addresses} npm start`)
  console.log(`An AI provider answers at ${address}provider/v1 with the key "secret".`)
})
