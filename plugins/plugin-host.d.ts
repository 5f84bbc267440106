/// <reference types="vite/client" />

/** What a window gives its plugins: `desktop`, the clients of the host, and the modules that their imports name. */
declare const FolivantPluginHost: typeof import("../app/plugins/plugin-host").pluginHost

/** Where the files of each plugin lie, by its id. */
declare const __FOLIVANT_PLUGIN_ASSET_BASES__: Record<string, string>
