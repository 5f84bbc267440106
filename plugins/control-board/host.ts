import type {desktop} from "../../app/services"

declare const FolivantPluginHost: {desktop: typeof desktop}

/** The clients of the host, as the window hands them to plugins. */
export const {desktopExperienceApi, documentLifecycle, documentsApi, fsApi, initialNotesApi, PluginDocument} =
  FolivantPluginHost.desktop
