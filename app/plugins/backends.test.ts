import {beforeEach, expect, it} from "vitest"
import {activate} from "../../packages/core/channels/plugin-backends"
import {startPageHost} from "../../testing/page-host"
import {activatePluginBackend, deactivatePluginBackend, isPluginBackendActive} from "./backends"

/** What the host was asked, and whether it refuses. */
let asked: string[]
let isRefused: boolean

beforeEach(() => {
  asked = []
  isRefused = false
  const host = startPageHost()
  host.answer(activate, ({id, enabled, version}) => {
    asked.push(`${id} ${enabled ? version : "off"}`)
    if (isRefused) throw new Error("Plugin backend permission was not granted")
  })
  Object.assign(globalThis, {desktopBridge: host.openPage()})
})

it("keeps a backend running as long as the last word says so", async () => {
  const steps = [
    activatePluginBackend("a", "1.0.0"),
    deactivatePluginBackend("a"),
    activatePluginBackend("a", "1.0.0"),
  ]
  await Promise.all(steps)
  expect(asked).toEqual(["a 1.0.0"])
  expect(isPluginBackendActive("a", "1.0.0")).toBe(true)
  await activatePluginBackend("a", "2.0.0")
  expect(isPluginBackendActive("a", "1.0.0")).toBe(false)
  await deactivatePluginBackend("a")
  expect(asked).toEqual(["a 1.0.0", "a 2.0.0", "a off"])
})

it("tries again after the user has refused", async () => {
  isRefused = true
  await expect(activatePluginBackend("b", "1.0.0")).rejects.toThrow("permission")
  expect(isPluginBackendActive("b", "1.0.0")).toBe(false)
  isRefused = false
  await activatePluginBackend("b", "1.0.0")
  expect(isPluginBackendActive("b", "1.0.0")).toBe(true)
})
