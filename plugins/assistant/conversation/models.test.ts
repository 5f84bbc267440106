import {expect, it, vi} from "vitest"

it("lists no models of an account that was signed out while they were read", async () => {
  let answerLate = (_list: object) => {}
  const request = vi
    .fn()
    .mockReturnValueOnce(new Promise(resolve => (answerLate = resolve)))
    .mockRejectedValueOnce(new Error("Nobody is signed in"))
  vi.stubGlobal("localStorage", {getItem: () => null})
  vi.stubGlobal("FolivantPluginHost", {
    desktop: {
      aiApi: {providers: async () => []},
      accountApi: {status: async () => ({signedIn: false})},
      pluginMarketApi: {getSource: async () => "china"},
      pluginBackendApi: {request},
    },
  })
  vi.resetModules()
  const {models, refreshModels} = await import("./models")
  const early = refreshModels()
  await refreshModels()
  answerLate({account_id: "ann", models: [{provider_code: "p", model_code: "m", name: "M"}]})
  await early
  expect(models.value).toEqual([])
})
