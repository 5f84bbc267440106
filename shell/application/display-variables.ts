/** The environment variables by which programs find the display in front of their user. */
const names = ["DISPLAY", "XAUTHORITY", "WAYLAND_DISPLAY"] as const

export type DisplayVariables = Partial<Record<(typeof names)[number], string>>

export const readDisplayVariables = (): DisplayVariables =>
  Object.fromEntries(names.map(name => [name, process.env[name]]))

/** What this process starts from now on appears on that display. */
export function setDisplayVariables(variables: DisplayVariables) {
  for (const name of names) {
    const value = variables[name]
    if (value === undefined) delete process.env[name]
    else process.env[name] = value
  }
}
