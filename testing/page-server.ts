import {cp, mkdtemp, readFile, rm} from "node:fs/promises"
import {createServer} from "node:http"
import type {AddressInfo} from "node:net"
import {tmpdir} from "node:os"
import {extname, join, normalize} from "node:path"
import {buildStale, outputFolder, type Part} from "../scripts/build.mjs"

const contentTypes: Record<string, string> = {
  ".css": "text/css",
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript",
  ".json": "application/json",
  ".svg": "image/svg+xml",
  ".wasm": "application/wasm",
  ".woff2": "font/woff2",
}

/** Which part of the build holds the pages of a folder. */
const partOf: Record<string, Part> = {app: "pages", companion: "pages", dev: "development"}

export interface PageServer {
  /** Address of the project's root; "dev/x/index.html" below it is that page. */
  url: string
  close(): Promise<void>
}

/** Serves the pages of the build without the host. */
export async function startPageServer(): Promise<PageServer> {
  const folder = await mkdtemp(join(tmpdir(), "folivant-pages-"))
  const copies = new Map<Part, Promise<void>>()

  /** The pages stay as they are at the first request, also while somebody works on their sources. */
  const copy = async (part: Part) => {
    await buildStale([part])
    await cp(join(outputFolder, part), join(folder, part), {recursive: true})
  }

  const server = createServer(async (request, response) => {
    try {
      const {pathname, search} = new URL(request.url ?? "/", "http://localhost")
      const part = partOf[pathname.split("/")[1]!]
      if (part) {
        if (!copies.has(part)) copies.set(part, copy(part))
        await copies.get(part)
        response.writeHead(302, {location: `/${part}${pathname}${search}`}).end()
        return
      }
      const body = await readFile(join(folder, normalize(decodeURIComponent(pathname))))
      response
        .writeHead(200, {"content-type": contentTypes[extname(pathname)] ?? "application/octet-stream"})
        .end(body)
    } catch (error) {
      response.writeHead(404, {"content-type": "text/plain"}).end(String(error))
    }
  })
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  return {
    url: `http://localhost:${(server.address() as AddressInfo).port}/`,
    async close() {
      server.closeAllConnections()
      server.close()
      await rm(folder, {recursive: true, force: true})
    },
  }
}
