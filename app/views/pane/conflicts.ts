import type {PaneContext} from "./pane-context"

/** What the pane does when the file and the unsaved text have parted. */
export function createConflicts(pane: PaneContext) {
  const {state, sessions} = pane

  /** Shows both texts. While they are shown, a further change only marks them as stale, unless refreshed. */
  async function openConflictComparison(refresh = false) {
    const path = state.sessionPath
    if (!path || !sessions.has(path)) return
    try {
      const {disk, current} = await sessions.versions(path)
      if (state.sessionPath !== path || sessions.state(path)?.resourceState !== "conflict") return
      // An operation is about to ask about the document itself; the banner leads here afterwards.
      if (state.isPreparing && !state.comparison) return
      const shown = state.comparison
      if (!refresh && shown?.path === path) {
        if (shown.disk !== disk || shown.current !== current) shown.isStale = true
        return
      }
      state.comparison = {path, disk, current, isStale: false}
    } catch (error) {
      pane.report(error)
    }
  }

  /** Runs the user's answer to the comparison; a stale one can't be answered. */
  async function answer(work: (path: string, disk: string) => Promise<boolean>) {
    const shown = state.comparison
    if (!shown || shown.isStale || state.isPreparing || !sessions.has(shown.path)) return
    state.isPreparing = true
    let isSettled = false
    try {
      isSettled = await work(shown.path, shown.disk)
      if (!isSettled) return
      state.inConflict = false
      state.comparison = undefined
    } catch (error) {
      await pane.report(error)
    } finally {
      state.isPreparing = false
    }
    if (isSettled) pane.reload(shown.path)
  }

  const overwriteDisk = () =>
    answer(async (path, disk) => {
      await sessions.forceSave(path, disk)
      return true
    })

  const adoptDisk = () =>
    answer((path, disk) => sessions.discardChanges(path, {skipConfirm: true, expectedDisk: disk}))

  return {openConflictComparison, overwriteDisk, adoptDisk}
}
