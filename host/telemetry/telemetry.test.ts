/*
 * Tests the usage statistics against a real HTTP server on this computer and a state file in a
 * temporary folder. Before each test the service configuration is pointed at that server, which
 * records each report it accepts or plays dead on demand. The first two tests drive whole
 * UsageStatistics objects through joining, failing and leaving; the last two check the choice of
 * address and the filtering of error stacks directly.
 */
import {mkdtemp, readFile, rm, writeFile} from "node:fs/promises"
import {createServer, type Server} from "node:http"
import type {AddressInfo} from "node:net"
import {tmpdir} from "node:os"
import {join, resolve} from "node:path"
import {afterEach, beforeEach, expect, it, vi} from "vitest"
import {replaceServiceConfig, serviceConfig} from "../../config/folivant-services"
import {fileAddress, toFilePath} from "../../packages/core"
import {eventually} from "../../testing/eventually"
import {StateFile} from "../state-file"
import {telemetryEndpoint} from "./endpoint"
import {codeLocations} from "./usage-counts"
import {TELEMETRY_POLICY_VERSION, UsageStatistics} from "./usage-statistics"

/**
 * A deep copy, so that replacing the configuration in a test can't alter what afterEach puts back.
 */
const shipped = structuredClone(serviceConfig)
let folder: string
let server: Server
let reports: Record<string, unknown>[]
let isDown: boolean
const programFolder = resolve("/opt/folivant")
const path = () => join(folder, "telemetry.json")
/**
 * Each call makes a new object on the same file, which stands for a restart of the application.
 */
const open = () =>
  new UsageStatistics({
    file: new StateFile(path(), 0o600),
    app: {version: "1.2.3", locale: "en-GB", isPackaged: true, folders: {resources: programFolder}},
    region: {
      currentRegion: () => "github",
      getRegion: async () => "github",
      runInRegion: operation => operation("github"),
    },
    identity: async () => ({installationId: "a".repeat(64)}),
    // Reported as 1400 by 800: 1366 / 200 rounds to 7 and 768 / 100 rounds to 8.
    screen: async () => ({width: 1366, height: 768}),
    isInUse: async () => true,
  })

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "folivant-usage-"))
  ;[reports, isDown] = [[], false]
  server = createServer(async (request, response) => {
    let text = ""
    for await (const chunk of request) text += chunk
    // While down, the server records nothing, so the length of reports counts accepted ones only.
    if (isDown) return response.writeHead(503).end()
    reports.push({path: request.url, ...JSON.parse(text)})
    response.end("{}")
  })
  // Port 0 lets the system pick a free port, so the base address can be put together only after
  // listening has begun.
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  const base = `http://127.0.0.1:${(server.address() as AddressInfo).port}/api/`
  replaceServiceConfig({serviceBases: {global: base, china: ""}})
})
afterEach(async () => {
  vi.useRealTimers()
  replaceServiceConfig(shipped)
  // Connections that fetch keeps alive would otherwise hold the server open after close.
  server.closeAllConnections()
  server.close()
  await rm(folder, {recursive: true})
})

it("counts nothing until the user joins, and forgets everything when they leave", async () => {
  const usage = open()
  expect(await usage.getPreferences()).toMatchObject({usage: false, available: true})
  usage.count("new_window")
  await usage.schedule()
  expect(reports).toEqual([])
  for (const wrong of [{usage: 1}, {usage: true, device: true}, undefined])
    await expect(usage.setPreferences(wrong)).rejects.toThrow("Invalid analytics preferences")

  await usage.setPreferences({usage: true})
  // setPreferences starts the first report without waiting for it, hence the polling.
  await eventually(() => expect(reports).toHaveLength(1))
  expect(reports[0]).toMatchObject({
    path: "/api/telemetry/events",
    operations: {install: 1, launch: 1},
    screen_width: 1400,
    screen_height: 800,
    policy_version: TELEMETRY_POLICY_VERSION,
  })
  // A second object knows the choice only from the file, so this shows that it was saved.
  expect(await open().getPreferences()).toMatchObject({usage: true})

  usage.count("export_pdf")
  // Only the first place lies in the program folder. The message and the path under /home must not
  // appear in the report.
  usage.noteError(
    `Error: my secret note\n at f (${fileAddress(toFilePath(programFolder))}/pages/main.js:12:5)\n at /home/ann/x.js:1:1`,
  )
  isDown = true
  await usage.schedule()
  // The 503 makes the upload throw before the report leaves the queue, so the file still holds it.
  expect((await new StateFile(path()).read()) as object).toMatchObject({queue: [{}]})
  isDown = false
  // An unknown operation isn't counted. The counts stay empty, no further report is queued, and
  // the next round sends just the one left over, which makes two in all.
  usage.count("nonsense")
  await usage.schedule()
  expect(reports.at(-1)).toMatchObject({
    operations: {export_pdf: 1},
    diagnostics: [{code: "renderer_error", stack: ["main.js:12:5"]}],
  })
  expect(reports).toHaveLength(2)

  isDown = true
  usage.count("print")
  await usage.schedule()
  // At this point an undelivered report is waiting; leaving has to remove it from the file too.
  await usage.setPreferences({usage: false})
  expect(JSON.parse(await readFile(path(), "utf8"))).toMatchObject({usage: false, queue: []})
})

it("asks again for another policy or recipient", async () => {
  const state = {
    version: TELEMETRY_POLICY_VERSION,
    consentEndpoint: "https://x.example",
    usage: true,
    queue: [],
  }
  // Policy version and shape are right here, so the foreign recipient alone must void the consent.
  await writeFile(path(), JSON.stringify(state))
  expect(await open().getPreferences()).toMatchObject({usage: false})
  const usage = open()
  await usage.setPreferences({usage: true})
  await usage.leaveRegion()
  expect(await usage.getPreferences()).toMatchObject({usage: false})
})

it("reports only to addresses that keep what is sent to themselves", () => {
  const endpointOf = (address: string, local = "") => {
    vi.stubEnv("FOLIVANT_TELEMETRY_URL", address)
    vi.stubEnv("FOLIVANT_ALLOW_LOCAL_HTTP", local)
    const endpoint = telemetryEndpoint("github", true)
    // Undone before the result is checked, so a failing expectation leaves no variables behind for
    // other tests.
    vi.unstubAllEnvs()
    return endpoint
  }
  for (const address of ["https://a.example", "http://localhost:1234", "http://[::1]:1/v"])
    expect(endpointOf(`${address}/`)).toBe(address)
  for (const address of [
    "http://a.example",
    "https://a.example/?q=1",
    "https://me:pw@a.example",
    "no",
    "http://10.0.0.1",
  ])
    expect(endpointOf(address), address).toBe("")
  // 80 is the default port of http, so URL drops it from the address.
  expect(endpointOf("http://192.168.0.7:80", "1")).toBe("http://192.168.0.7")
  replaceServiceConfig(shipped)
  // Without a configured base the result is empty even for a run from the sources, which otherwise
  // gets the development address.
  expect(telemetryEndpoint("github", false)).toBe("")
})

it("keeps of an error only places in the application's own code", () => {
  const folder = toFilePath(resolve("/opt/my app"))
  const page = `${fileAddress(folder)}/pages/main-1.js`
  // The last path begins with the same characters as the folder, "/opt/my app", yet lies outside
  // it; a plain prefix comparison would let it through.
  const stack = `Error: x\n at a (${page}:1:2)\n at ${join(folder, "host/main.js")}:3:4\n at /opt/my apple.js:5:6`
  expect(codeLocations(stack, folder)).toEqual(["main-1.js:1:2", "main.js:3:4"])
})
