import type {MarkdownDocument} from "./markdown-document"
import type {ViewContext} from "./view-context"

/** Milliseconds without a key after which the user is not in the middle of a sentence. */
const PAUSE = 1500

/** What the view does when the file and the unsaved text have parted. */
export function createConflicts({state, documents, report}: ViewContext) {
  let lastInputAt = Number.NEGATIVE_INFINITY
  let waiting: ReturnType<typeof setTimeout> | undefined

  /** Opens the comparison once the user pauses: it takes the keyboard. */
  function announceConflict() {
    clearTimeout(waiting)
    const wait = lastInputAt + PAUSE - performance.now()
    if (wait <= 0 || state.comparison) void openConflictComparison()
    else waiting = setTimeout(announceConflict, wait)
  }

  /** Shows both texts. While they are shown, a further change of the file only marks them as stale, unless refreshed. */
  async function openConflictComparison(refresh = false) {
    const {document} = state
    if (!document) return
    try {
      const {disk, current} = await documents.versions(document)
      if (state.document !== document || !document.facts.inConflict) return
      // An operation is about to ask about the document itself; the banner leads here afterwards.
      if (state.isPreparing && !state.comparison) return
      const shown = state.comparison
      const isStale = !refresh && shown !== undefined && (shown.isStale || shown.disk !== disk)
      // The user's own last edits may arrive late.
      state.comparison = {disk: isStale ? shown.disk : disk, current, isStale}
    } catch (error) {
      report(error)
    }
  }

  /** Runs the user's answer to the comparison; a stale one can't be answered. */
  async function answer(work: (document: MarkdownDocument, disk: string) => Promise<boolean>) {
    const {document, comparison} = state
    if (!document || !comparison || comparison.isStale || state.isPreparing) return
    state.isPreparing = true
    try {
      if (await work(document, comparison.disk)) state.comparison = undefined
    } catch (error) {
      await report(error)
    } finally {
      state.isPreparing = false
    }
  }

  const overwriteDisk = () =>
    answer(async (document, disk) => {
      await documents.forceSave(document, disk)
      return true
    })

  const adoptDisk = () => answer(({client}, disk) => client.discard({skipConfirm: true, expectedDisk: disk}))

  return {
    openConflictComparison,
    announceConflict,
    noteInput: () => {
      lastInputAt = performance.now()
    },
    overwriteDisk,
    adoptDisk,
    dispose: () => clearTimeout(waiting),
  }
}
