/**
 * Paths that lead to another machine. Windows looks for such a file by handing the user's login over to that machine,
 * whoever it belongs to. So nothing that a file from elsewhere says may make the application look: only the user.
 */

/** The machine that a path names, in lower case: "//host/share/a.png", in either kind of slashes. */
export const machineOf = (path: string): string | undefined =>
  /^\/{2,}(?:[?.]\/unc\/+)?([^/]+)/i.exec(path.replaceAll("\\", "/"))?.[1]?.toLowerCase()

/** Whether a path leads to another machine than those on which the given places lie. */
export function isOnForeignMachine(path: string, places: readonly string[]): boolean {
  const machine = machineOf(path)
  return machine !== undefined && !places.some(place => machineOf(place) === machine)
}
