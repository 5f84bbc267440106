/** The same keys as the English table, each with a text. */
export type Texts<Table> = {
  readonly [Key in keyof Table]: Table[Key] extends string ? string : Texts<Table[Key]>
}
