import {createServer} from "node:http"
import type {AddressInfo} from "node:net"
import {answerChat} from "../dev/services/provider.mjs"

/** Starts a provider of AI models on this computer, which refuses what strict services refuse. */
export async function startModel(options: Parameters<typeof answerChat>[2] = {}, models = ["echo"]) {
  const server = createServer((request, response) => answerChat(request, response, {pause: 1, ...options}))
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  const provider = {
    id: "own",
    name: "Own",
    baseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`,
    models,
    model: models[0],
    temperature: 1,
    proxyMode: "direct",
  }
  return {
    /** Settings of a workbench whose assistant asks this provider. */
    settings: {"plugins.installed": ["assistant"], "plugins.enabled": ["assistant"]},
    /** Stored data of such a workbench. */
    stored: {"ai-settings.json": {...provider, providers: [provider]}},
    stop() {
      server.closeAllConnections()
      server.close()
    },
  }
}
