/*
 * Runs the activation queue against a test host that notes what it is asked. The wanted and active
 * builds live in the module and outlast a test, so each test uses a plugin id of its own.
 */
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
    // Noted before the refusal, so refused requests count too.
    asked.push(`${id} ${enabled ? version : "off"}`)
    if (isRefused) throw new Error("Plugin backend permission was not granted")
  })
  Object.assign(globalThis, {desktopBridge: host.openPage()})
})

const build = (id: string, version: string, hash = "a") => ({id, version, build: `${version}+${hash}`})

it("keeps a backend running as long as the last word says so", async () => {
  const steps = [
    activatePluginBackend(build("a", "1.0.0")),
    deactivatePluginBackend("a"),
    activatePluginBackend(build("a", "1.0.0")),
  ]
  // All three calls record their wish before the first queued step runs. That step activates the
  // build, the second sees it wanted again and skips the stop, and the third finds it active: one
  // request in all.
  await Promise.all(steps)
  expect(asked).toEqual(["a 1.0.0"])
  expect(isPluginBackendActive(build("a", "1.0.0"))).toBe(true)
  await activatePluginBackend(build("a", "2.0.0"))
  expect(isPluginBackendActive(build("a", "1.0.0"))).toBe(false)
  // Installed again with other files.
  await activatePluginBackend(build("a", "2.0.0", "b"))
  await deactivatePluginBackend("a")
  // "a 2.0.0" comes twice because the builds 2.0.0+a and 2.0.0+b differ.
  expect(asked).toEqual(["a 1.0.0", "a 2.0.0", "a 2.0.0", "a off"])
})

it("tries again after the user has refused", async () => {
  isRefused = true
  await expect(activatePluginBackend(build("b", "1.0.0"))).rejects.toThrow("permission")
  expect(isPluginBackendActive(build("b", "1.0.0"))).toBe(false)
  isRefused = false
  await activatePluginBackend(build("b", "1.0.0"))
  expect(isPluginBackendActive(build("b", "1.0.0"))).toBe(true)
})
