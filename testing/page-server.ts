import {mkdtemp, readFile, rm} from "node:fs/promises"
import {createServer} from "node:http"
import type {AddressInfo} from "node:net"
import {tmpdir} from "node:os"
import {extname, join, normalize} from "node:path"
import {build} from "vite"
import {pageBuild} from "../scripts/build.mjs"

const contentTypes: Record<string, string> = {
  ".css": "text/css",
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript",
  ".json": "application/json",
  ".svg": "image/svg+xml",
  ".wasm": "application/wasm",
  ".woff2": "font/woff2",
}

export interface PageServer {
  /** Address of the project's root; "dev/x/index.html" below it is that page, built on its first request. */
  url: string
  close(): Promise<void>
}

/** Serves any page of the project, built as for shipping, without the host. */
export async function startPageServer(): Promise<PageServer> {
  const folder = await mkdtemp(join(tmpdir(), "folivant-pages-"))
  const builds = new Map<string, Promise<string>>()

  const buildPage = (page: string) => {
    let output = builds.get(page)
    if (!output) {
      const outDir = join(folder, page.replaceAll("/", "_"))
      output = pageBuild([page], outDir, {minify: false})
        .then(build)
        .then(() => outDir)
      builds.set(page, output)
    }
    return output
  }

  // A built page asks for its files relative to itself: /page/<html path>/-/<path in the build>.
  const server = createServer(async (request, response) => {
    try {
      const path = decodeURIComponent(new URL(request.url ?? "/", "http://localhost").pathname).slice(1)
      const [page = "", file] = path.split("/-/")
      if (!page.endsWith(".html")) throw new Error(`Not a page: ${path}`)
      const outDir = await buildPage(page)
      if (file === undefined) {
        response
          .writeHead(302, {location: `/${page}/-/${page}${new URL(request.url!, "http://localhost").search}`})
          .end()
        return
      }
      const body = await readFile(join(outDir, normalize(join("/", file))))
      response
        .writeHead(200, {"content-type": contentTypes[extname(file)] ?? "application/octet-stream"})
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
