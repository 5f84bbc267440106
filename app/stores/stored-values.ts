import {type Ref, ref} from "vue"
import type {Check, JsonStateFile} from "../services/state-files"
import {WorkspaceResult} from "./workspace-result"

/** What stands under a key of a state file, or of a record in it: a line of a table. */
export interface Stored<Value> {
  /** The value of a fresh installation. */
  readonly initial: Value
  readonly check: Check<Value>
  /** What a stored record without the key means, where the check doesn't say it. */
  readonly absent?: Value
  /** What a control offers. */
  readonly options?: readonly Value[]
  readonly min?: number
  readonly max?: number
}

// biome-ignore lint/suspicious/noExplicitAny: each line has a type of its own
export type Table = Readonly<Record<string, Stored<any>>>

export type ValuesOf<Lines extends Table> = {
  -readonly [Key in keyof Lines]: ReturnType<Lines[Key]["check"]>
}

const mapTable = <Lines extends Table>(
  table: Lines,
  choose: (line: Stored<unknown>, key: string) => unknown,
) =>
  Object.fromEntries(Object.entries(table).map(([key, line]) => [key, choose(line, key)])) as ValuesOf<Lines>

export const initialValues = <Lines extends Table>(table: Lines) =>
  mapTable(table, line => structuredClone(line.initial))

/** What a stored record says by leaving keys out. */
export const valuesWhenAbsent = (table: Table): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(table).flatMap(([key, line]) => ("absent" in line ? [[key, line.absent]] : [])),
  )

/** Makes allowed values of a record of any kind, as it comes from a file or a dialog. */
export const checkValues = <Lines extends Table>(
  table: Lines,
  record: Readonly<Record<string, unknown>>,
  current: ValuesOf<Lines>,
) => mapTable(table, (line, key) => line.check(record[key], current[key]))

/** Holds what stands under a key, at first its initial value. */
export const refOf = <Value>(line: Stored<Value>) => ref(structuredClone(line.initial)) as Ref<Value>

/** The part of a store that keeps its values in a state file, each under its key in the table. */
export const storedIn = <Values extends Record<string, unknown>>(
  table: {readonly [Key in keyof Values]: Stored<Values[Key]>},
  values: {[Key in keyof Values]: Ref<Values[Key]>},
) => ({
  async saveState(file: JsonStateFile) {
    for (const [key, {value}] of Object.entries(values)) file.set(key, value)
    return WorkspaceResult.SUCCESS
  },
  async loadState(file: JsonStateFile) {
    for (const [key, value] of Object.entries(values))
      value.value = table[key]!.check(file.get(key), value.value as Values[string])
    return WorkspaceResult.SUCCESS
  },
})
