import type {ThemeDescriptor} from "./builtin-themes"

let applied: string[] = []

/** Gives the page a theme's colours; those of the theme before go away. */
export function applyThemeVariables({id, mode, cssVariables}: ThemeDescriptor) {
  const {classList, dataset, style} = document.documentElement
  classList.toggle("light", mode === "light")
  classList.toggle("dark", mode === "dark")
  dataset.theme = id
  for (const name of applied) style.removeProperty(name)
  for (const [name, value] of Object.entries(cssVariables)) style.setProperty(name, value)
  applied = Object.keys(cssVariables)
}
