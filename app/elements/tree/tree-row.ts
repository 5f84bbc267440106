export interface TreeRow {
  key: string
  /** 0 for the topmost rows. */
  level: number
  /** Whether the rows below it are shown; undefined where there can be none. */
  isOpen?: boolean
}
