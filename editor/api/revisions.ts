/** Which revision of the host's document the editor's text stands for. */
export class BindingRevision {
  current?: number
  /** The highest revision seen of each document. */
  private readonly highest = new Map<string, number>()

  /** Refuses a revision older than one that was seen already. */
  check(documentId: string, revision: number) {
    if (!Number.isSafeInteger(revision) || revision < 0 || revision < (this.highest.get(documentId) ?? 0))
      throw new Error("Stale document revision")
  }

  bind(documentId: string, revision: number | undefined) {
    this.current = revision
    if (revision !== undefined) this.highest.set(documentId, revision)
  }

  raise(documentId: string) {
    if (this.current !== undefined) this.bind(documentId, this.current + 1)
  }
}
