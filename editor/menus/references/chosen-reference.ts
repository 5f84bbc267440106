/** A file, or a heading in one, that the user has chosen to refer to. */
export interface ChosenReference {
  title: string
  /** An address, relative to the document; a fragment stands behind "#". */
  href: string
}
