/*
 * Tests the region store on a real file in a fresh temporary folder, while mocks answer the
 * detection and record the announcements. Each `open()` makes a new store on the same file, so a
 * second store shows what the first one left on disk. One test passes no detection function and
 * thereby sends the store's own request to a local HTTP server.
 */
import {mkdtemp, readFile, rm, writeFile} from "node:fs/promises"
import {createServer} from "node:http"
import type {AddressInfo} from "node:net"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {afterEach, beforeEach, expect, it, vi} from "vitest"
import {replaceServiceConfig, serviceConfig} from "../../config/folivant-services"
import {eventually} from "../../testing/eventually"
import {StateFile} from "../state-file"
import {RegionStore} from "./region-store"

let folder: string
let isAllowed: boolean
const detect = vi.fn<() => Promise<unknown>>()
const announce = vi.fn()
const file = () => join(folder, "network-source.json")
/**
 * `isAllowed` is read at each call, so a test can give leave after the store was opened.
 */
const open = () =>
  new RegionStore({file: new StateFile(file()), mayDetect: async () => isAllowed, detect, announce})

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "folivant-region-"))
  isAllowed = true
  detect.mockReset().mockResolvedValue("china")
  announce.mockReset()
})
afterEach(() => rm(folder, {recursive: true}))

it("reads the stored region without asking anybody", async () => {
  await writeFile(file(), '{"source": "gitee"}')
  expect(await open().getRegion()).toBe("china")
  expect(detect).not.toHaveBeenCalled()
})

it("detects the region once and keeps it", async () => {
  const region = open()
  expect(region.currentRegion()).toBe("github")
  // Both calls share one pending read. The store opened next finds the file, so one detection
  // serves all three.
  expect(await Promise.all([region.getRegion(), region.getRegion()])).toEqual(["china", "china"])
  expect(await open().getRegion()).toBe("china")
  expect(detect).toHaveBeenCalledOnce()
})

it("takes the global region when detection fails, and replaces a damaged file", async () => {
  // A rejected request and an unknown region end alike: the global region is taken and written
  // over the damaged file.
  for (const answer of [() => Promise.reject(new Error("offline")), async () => "europe"]) {
    await writeFile(file(), '{"source": "europe"}')
    detect.mockImplementation(answer)
    expect(await open().getRegion()).toBe("github")
    expect(await readFile(file(), "utf8")).toBe('{\n  "source": "github"\n}\n')
  }
})

it("asks the servers, and follows them nowhere else", async () => {
  const shipped = serviceConfig.serviceBases
  const server = createServer((request, response) => {
    // The redirect leads to an address that would answer "china", so "github" below shows that it
    // wasn't followed.
    if (request.url === "/moved/network-source") response.writeHead(302, {location: "/network-source"}).end()
    else response.end(request.url === "/network-source" ? '{"source": "china"}' : "?")
  })
  // Port 0 lets the system pick a free one.
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const detected = async (global: string) => {
    replaceServiceConfig({serviceBases: {global, china: ""}})
    // A region stored by the previous round would be read back, and no server asked.
    await rm(file(), {force: true})
    return new RegionStore({file: new StateFile(file()), mayDetect: async () => true, announce}).getRegion()
  }
  try {
    expect(await detected(address)).toBe("china")
    expect(await detected(`${address}moved/`)).toBe("github")
    // The answer "?" is no JSON, which counts as a failed detection.
    expect(await detected(`${address}other/`)).toBe("github")
    // Without servers there is nothing to remember.
    expect(await detected("")).toBe("github")
    await expect(readFile(file())).rejects.toThrow("ENOENT")
  } finally {
    // The replaced configuration would outlive this test, so it is put back even when an
    // expectation fails.
    replaceServiceConfig({serviceBases: shipped})
    server.close()
  }
})

it("asks nobody before the user has agreed", async () => {
  isAllowed = false
  const region = open()
  // This answer is only assumed and not kept as settled, so the same store detects on the next
  // call.
  expect(await region.getRegion()).toBe("github")
  expect(detect).not.toHaveBeenCalled()
  isAllowed = true
  expect(await region.getRegion()).toBe("china")
  expect(announce).toHaveBeenCalledExactlyOnceWith("china")
})

it("switches after its hooks, one after the other, and tells the windows", async () => {
  const region = open()
  const steps: string[] = []
  region.onBeforeRegionChange(async to => {
    // Gives way once before noting its step: if the store didn't wait for each hook, "second"
    // would come first.
    await Promise.resolve()
    steps.push(`first ${to}`)
  })
  region.onBeforeRegionChange(() => steps.push("second"))
  await region.getRegion()
  // Forgets the announcement of "china" that the first detection caused.
  announce.mockReset()
  // "gitee" means "china", which is in force already, so neither hooks nor windows hear of it.
  expect(await region.setRegion("gitee")).toBe("china")
  expect([steps, announce.mock.calls]).toEqual([[], []])
  expect(await region.setRegion("global")).toBe("github")
  expect(steps).toEqual(["first github", "second"])
  expect(announce).toHaveBeenCalledExactlyOnceWith("github")
  expect(await open().getRegion()).toBe("github")
  await expect(region.setRegion("europe")).rejects.toThrow("Invalid service region")
})

it("stays in its region when a hook fails", async () => {
  const region = open()
  region.onBeforeRegionChange(() => Promise.reject(new Error("busy")))
  await expect(region.setRegion("github")).rejects.toThrow("busy")
  expect(await region.getRegion()).toBe("china")
  // Failing with "busy" again, and not with the message about running requests, shows that the
  // failed switch has ended.
  await expect(region.setRegion("github")).rejects.toThrow("busy")
})

it("never changes under a running request, nor runs one during a change", async () => {
  const region = open()
  let finish = () => {}
  const running = region.runInRegion(async current => {
    await new Promise<void>(resolve => (finish = resolve))
    return current
  })
  // The store starts at "github", so "china" here means that the request has got its region.
  await eventually(() => expect(region.currentRegion()).toBe("china"))
  const busy = "Wait for official service requests or downloads to finish before switching region."
  await expect(region.setRegion("github")).rejects.toThrow(busy)
  finish()
  expect(await running).toBe("china")

  const switching = region.setRegion("github")
  // The switch is marked before `setRegion` first waits, so a request made right after it is
  // refused.
  await expect(region.runInRegion(async () => {})).rejects.toThrow("Service region is changing")
  await expect(region.setRegion("china")).rejects.toThrow(busy)
  expect(await switching).toBe("github")
  await expect(region.runInRegion(() => Promise.reject(new Error("offline")))).rejects.toThrow("offline")
  // Succeeds only because the failed request before it no longer counts as running.
  expect(await region.setRegion("china")).toBe("china")
})
