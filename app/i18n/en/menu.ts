/** The application menu, and greetings of the first hour. */
export const menu = {
  file: {
    label: "File",
    openFile: "Open file...",
    openDir: "Open folder...",
    openRecent: "Open recent",
    export: {label: "Export...", pdf: "PDF", html: "HTML"},
  },
  view: {label: "View", leftOutline: "Left outline", rightOutline: "Right outline"},
  theme: {label: "Theme", Light: "Light", dark: "Dark"},
  help: {label: "Help", officeWeb: "Official website", checkUpdate: "Check for updates"},
}

/**
 * Stands beside the menu table rather than inside it, so its keys start at the top of the
 * catalogue, as in "common.hello". The Chinese module must export the same two names.
 */
export const common = {hello: "Hello", welcome: "Welcome to the app"}
