/*
 * Checks how refreshModels treats an account whose models can't be read, and a reading that ends
 * after a later one. Each case loads the module over a stubbed host without providers, so a model
 * could come from the account alone.
 */
import {expect, it, vi} from "vitest"

/** The models as a window has them whose user may have an account. */
async function importModels(request: unknown, status: () => Promise<{signedIn: boolean}>) {
  vi.stubGlobal("localStorage", {getItem: () => null})
  vi.stubGlobal("FolivantPluginHost", {
    desktop: {
      aiApi: {providers: async () => []},
      accountApi: {status},
      pluginMarketApi: {getSource: async () => "china"},
      pluginBackendApi: {request},
    },
  })
  // The host's clients are taken from the global on import, and the lists live in the module:
  // without a reset, a case would go on with the stubs and state of the one before.
  vi.resetModules()
  return import("./models")
}

it("tells an account that can't be reached from none at all", async () => {
  const fail = () => Promise.reject(new Error("Not now"))
  for (const [status, isAway] of [
    [fail, true],
    [async () => ({signedIn: true}), true],
    [async () => ({signedIn: false}), false],
  ] as const) {
    const {isAccountAway, refreshModels} = await importModels(fail, status)
    await refreshModels()
    expect(isAccountAway.value).toBe(isAway)
  }
})

it("lists no models of an account that was signed out while they were read", async () => {
  let answerLate = (_list: object) => {}
  const request = vi
    .fn()
    .mockReturnValueOnce(new Promise(resolve => (answerLate = resolve)))
    .mockRejectedValueOnce(new Error("Nobody is signed in"))
  const {models, refreshModels} = await importModels(request, async () => ({signedIn: false}))
  // Not awaited, so that it takes the pending reply and the next call the rejection. The second
  // reading has ended with an empty list when the first gets its model.
  const early = refreshModels()
  await refreshModels()
  answerLate({account_id: "ann", models: [{provider_code: "p", model_code: "m", name: "M"}]})
  await early
  expect(models.value).toEqual([])
})
