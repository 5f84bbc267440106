/** The clients of the host, as the window hands them to plugins. */
export const {desktopExperienceApi, documentLifecycle, documentsApi, fsApi, initialNotesApi, PluginDocument} =
  FolivantPluginHost.desktop
