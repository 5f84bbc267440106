import type {MarkdownDocument} from "./markdown-document"
import type {ViewContext} from "./view-context"

/** What the view does when the file and the unsaved text have parted. */
export function createConflicts({state, documents, report}: ViewContext) {
  /** Shows both texts. While they are shown, a further change only marks them as stale, unless refreshed. */
  async function openConflictComparison(refresh = false) {
    const {document} = state
    if (!document) return
    try {
      const {disk, current} = await documents.versions(document)
      if (state.document !== document || !document.facts.inConflict) return
      // An operation is about to ask about the document itself; the banner leads here afterwards.
      if (state.isPreparing && !state.comparison) return
      const shown = state.comparison
      const isStale = !refresh && shown !== undefined
      if (isStale && shown.disk === disk && shown.current === current) return
      state.comparison = isStale ? {...shown, isStale} : {disk, current, isStale}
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

  return {openConflictComparison, overwriteDisk, adoptDisk}
}
