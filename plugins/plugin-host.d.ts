/// <reference types="vite/client" />

/** What a window gives its plugins: `desktop`, the clients of the host, and the modules that their imports name. */
declare const FolivantPluginHost: typeof import("../app/plugins/plugin-host").pluginHost
