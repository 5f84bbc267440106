/** The clients of the host, as the window hands them to plugins. */
export const {aiApi, accountApi, desktopExperienceApi, pluginBackendApi, pluginMarketApi, windowApi} =
  FolivantPluginHost.desktop

/** Asks this plugin's backend. */
export const askBackend = <Answer>(method: string, payload?: unknown) =>
  pluginBackendApi.request("assistant", method, payload) as Promise<Answer>
