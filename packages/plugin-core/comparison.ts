import {providerRegistry} from "./registry"

/** Two versions of a file, for the shared comparison dialog. */
export interface ComparisonRequest {
  before: string
  after: string
  /** The file's path; its ending chooses the preview. */
  path: string
  title?: string
  beforeLabel?: string
  afterLabel?: string
  /** The versions can't be compared as text. */
  binary?: boolean
  /** Lets the user take back single blocks of `after`, and save the result. */
  edit?: {save(text: string): Promise<unknown>}
  /** A text of the user's own, with the button that sends it. */
  resolution?: {label: string; value: string; save(text: string): Promise<unknown>}
  actions?: readonly {label: string; run(): Promise<unknown>}[]
  /** Called once, when the dialog closes or shows another request. */
  closed?(): void
}

/** Acts only as long as its request is the one that shows. */
export interface ComparisonHandle {
  update(patch: Partial<ComparisonRequest>): void
  close(): void
}

const comparisons = providerRegistry<(request: ComparisonRequest) => ComparisonHandle>("file-comparison")

export const registerFileComparison = comparisons.register

export function openFileComparison(request: ComparisonRequest): ComparisonHandle {
  const open = comparisons.get()
  if (!open) throw new Error("Update Folivant to use the shared file comparison dialog")
  return open(request)
}
