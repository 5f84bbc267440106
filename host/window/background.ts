import {readFile} from "node:fs/promises"
import {join} from "node:path"

/** What a window's page paints first, by theme. */
const backgrounds: Record<string, string> = {
  "github-light": "#f8f9fb",
  "github-dark": "#151515",
  "academic-paper": "#f5efe2",
}

/** The colour of a window before its page has painted: that of the user's theme, so that nothing flashes. */
export async function windowBackground(userData: string): Promise<string> {
  const fallback = backgrounds["github-light"]!
  try {
    const settings = JSON.parse(await readFile(join(userData, "appConfig/settings.json"), "utf8"))
    return backgrounds[settings["appearance.theme"]] ?? fallback
  } catch {
    return fallback
  }
}
