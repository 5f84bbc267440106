import type {LinkSource} from "../context"
import type {Reference, ReferenceChange, ReferenceFile} from "../options"
import {referenceCache} from "./cache"
import {changedFiles} from "./paths"

export type LoadReference = (reference: Reference, isImage?: boolean) => Promise<ReferenceFile | undefined>

/** With more changes than this during one load, anything counts as changed. */
const mostChanges = 64

const shownFields = ["href", "url", "content", "status", "anchorStatus", "title"] as const

const isSame = (a: ReferenceFile | undefined, b: ReferenceFile | undefined) =>
  a === b || Boolean(a && b && shownFields.every(field => a[field] === b[field]))

interface Loaded {
  reference: Reference
  isImage: boolean
  file?: ReferenceFile
  error?: unknown
}

/**
 * Shows something that other files make up, and shows it anew when one of them reads otherwise. What changes without
 * concerning it leaves it alone.
 */
class Followed {
  private pass = new AbortController()
  private loaded: Loaded[] = []
  private pending = 0
  private changes: ReferenceChange[] = []
  private isChecking = false
  private readonly stopFollowing: () => void

  constructor(
    private readonly editor: LinkSource,
    private readonly show: (load: LoadReference, signal: AbortSignal) => unknown,
  ) {
    this.stopFollowing = referenceCache(editor).follow(change => {
      if (this.changes.length < mostChanges) this.changes.push(change)
      else this.changes = [{}]
      void this.check()
    })
    this.start()
  }

  private start() {
    this.pass.abort()
    this.pass = new AbortController()
    this.loaded = []
    this.pending = 0
    this.show(this.loader(this.pass.signal), this.pass.signal)
  }

  private loader(signal: AbortSignal): LoadReference {
    return async (reference, isImage = false) => {
      const loaded: Loaded = {reference, isImage}
      this.loaded.push(loaded)
      this.pending++
      try {
        loaded.file = await referenceCache(this.editor).load(reference, signal, isImage)
        return loaded.file
      } catch (error) {
        loaded.error = error
        throw error
      } finally {
        if (signal === this.pass.signal) {
          this.pending--
          void this.check()
        }
      }
    }
  }

  /** Names may lead elsewhere once files come and go; a file that is known only changes itself. */
  private concerns(change: ReferenceChange) {
    const hasChanged = changedFiles(change)
    return (
      change.structureChanged ||
      !change.paths ||
      this.loaded.some(({file, error}) => error !== undefined || hasChanged(file?.href))
    )
  }

  private async check() {
    if (this.isChecking || this.pending || !this.changes.length) return
    const changes = this.changes.splice(0)
    if (!changes.some(change => this.concerns(change))) return
    this.isChecking = true
    const {signal} = this.pass
    const reads = await Promise.all(this.loaded.map(loaded => this.readsOtherwise(loaded, signal)))
    this.isChecking = false
    if (signal.aborted) return
    if (reads.includes(true)) this.start()
    else void this.check()
  }

  private async readsOtherwise({reference, isImage, file, error}: Loaded, signal: AbortSignal) {
    try {
      const now = await referenceCache(this.editor).load(reference, signal, isImage)
      return error !== undefined || !isSame(now, file)
    } catch {
      return error === undefined
    }
  }

  stop = () => {
    this.stopFollowing()
    this.pass.abort()
  }
}

/**
 * Calls `show` now, and again whenever a file that it has loaded reads otherwise; its signal then ends the call before.
 * Answers the function that ends it for good.
 */
export const followReferences = (
  editor: LinkSource,
  show: (load: LoadReference, signal: AbortSignal) => unknown,
): (() => void) => new Followed(editor, show).stop
