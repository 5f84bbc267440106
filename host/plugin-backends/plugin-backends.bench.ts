import {fork} from "node:child_process"
import {once} from "node:events"
import {writeFile} from "node:fs/promises"
import {join} from "node:path"
import * as channels from "../../packages/core/channels/plugin-backends"
import {buildStale, outputFolder} from "../../scripts/build.mjs"
import {startTestShell} from "../../shell/test-shell"
import {compare} from "../../testing/bench"
import {withBackend, writePackage} from "../../testing/plugin-package"
import {createDocuments} from "../documents"
import {createIpc} from "../ipc"
import {observeRequest} from "../logging"
import {BackendGrants, createPackageCheck} from "../plugin-packages"
import {createRegionStore} from "../region"
import {registerPluginBackendIpc} from "./requests"

const COUNT = 300

const test = await startTestShell()
await buildStale(["host"])
const {shell} = test
const {userData} = shell.app.folders
const window = await test.openWindow()

// The service as the application has it, with a backend that the user has allowed.
const ipc = createIpc(shell.bridge, shell.windows, observeRequest)
const checkPackage = createPackageCheck(join(outputFolder, "host/package.worker.js"))
const grants = new BackendGrants(userData)
const packageFolder = join(userData, "remote-plugins/sample")
await writePackage(packageFolder, withBackend, {"backend.cjs": "exports.run = (method, payload) => payload"})
await grants.add("sample", (await checkPackage({folder: packageFolder})).buildHash)
registerPluginBackendIpc({
  ...createDocuments({shell, ipc, bringUp: () => {}, beforeQuit: async () => {}}),
  ipc,
  shell,
  checkPackage,
  grants,
  networkRegion: createRegionStore(userData, ipc, async () => false),
  bundledPlugins: join(outputFolder, "bundled-plugins"),
  accountModels: async () => {},
})

// A forked process with nothing around it, behind the same bridge.
const script = join(test.folder, "echo.cjs")
await writeFile(script, "process.on('message', message => process.send(message))")
const child = fork(script, {serialization: "advanced"})
shell.bridge.handle("bench/fork", async (_sender, value) => {
  child.send(value as string)
  return (await once(child, "message"))[0]
})

const ask = (channel: string, payload: object) =>
  window.evaluate(`(async () => {
    for (let i = 0; i < ${COUNT}; i++) await desktopBridge.invoke("${channel}", ${JSON.stringify(payload)})
  })()`)
await ask(channels.activate.name, {id: "sample", enabled: true, version: "1.2.0"})

await compare({
  name: `${COUNT} requests to a backend, against a bare message to a process`,
  ours: () => ask(channels.requestBackend.name, {id: "sample", method: "echo", payload: "question"}),
  bare: () => ask("bench/fork", {id: "sample", method: "echo", payload: "question"}),
  limit: 2,
})
child.kill()
await test.stop()
process.exit()
