import {copyFile, mkdir, readFile} from "node:fs/promises"
import {dirname} from "node:path"
import type {BindParams, Database, ParamsObject, SqlJsStatic, SqlValue} from "sql.js"
import {createTurns, unlessMissing} from "../../packages/core"
import {logErrorEvent} from "../logging"
import {replaceFile} from "../replace-file"
import {schema} from "./schema"

let engine: Promise<SqlJsStatic> | undefined

/** Loads what databases need. The first one waits for it, unless somebody called this before. */
export const loadDatabaseEngine = () =>
  (engine ??= import("sql.js").then(({default: initSqlJs}) => initSqlJs()))

function connect(sqlite: SqlJsStatic, image?: Uint8Array) {
  const connection = new sqlite.Database(image)
  try {
    connection.run("PRAGMA foreign_keys = ON")
    connection.exec(schema)
    return connection
  } catch (error) {
    connection.close()
    throw error
  }
}

/** An SQLite database in memory, written whole to its file after every operation that changed it. */
export class StoredDatabase {
  private readonly inTurn = createTurns()
  /** How many of the connection's changes need no storing: the file holds them, or can do without. */
  private settled = 0

  private constructor(
    readonly filePath: string,
    private readonly connection: Database,
    private isStored: boolean,
  ) {}

  static async open(filePath: string): Promise<StoredDatabase> {
    const sqlite = await loadDatabaseEngine()
    await mkdir(dirname(filePath), {recursive: true})
    const image = await readFile(filePath).catch(unlessMissing)
    try {
      return new StoredDatabase(filePath, connect(sqlite, image), image !== undefined)
    } catch (error) {
      if (!image) throw error
      // What it held can be built anew or folded again; it must not stop the application for good.
      logErrorEvent("graph.database.unreadable", error)
      await copyFile(filePath, `${filePath}.unreadable`)
      return new StoredDatabase(filePath, connect(sqlite), false)
    }
  }

  /** Runs the operation when all earlier ones have settled, then stores what it changed. */
  enqueue<Result>(operation: () => Result | Promise<Result>): Promise<Result> {
    return this.inTurn(async () => {
      const value = await operation()
      await this.persist()
      return value
    })
  }

  get(statement: string, parameters?: BindParams): ParamsObject | undefined {
    return this.all(statement, parameters)[0]
  }

  all(statement: string, parameters?: BindParams): ParamsObject[] {
    const prepared = this.connection.prepare(statement, parameters)
    try {
      const rows: ParamsObject[] = []
      while (prepared.step()) rows.push(prepared.getAsObject())
      return rows
    } finally {
      prepared.free()
    }
  }

  /** For many rows: their values in the order of the columns take a fraction of the time. */
  values(statement: string, parameters?: BindParams): SqlValue[][] {
    return this.connection.exec(statement, parameters)[0]?.values ?? []
  }

  run(statement: string, parameters?: BindParams) {
    this.connection.run(statement, parameters)
  }

  /** Makes a change that is stored with the next one by `run`: by itself it isn't worth writing the file. */
  note(statement: string, parameters?: BindParams) {
    this.run(statement, parameters)
    this.settled += this.connection.getRowsModified()
  }

  /** Runs one statement for each list of parameters; others get their turn in between. */
  async runMany(statement: string, parameters: Iterable<BindParams>) {
    const prepared = this.connection.prepare(statement)
    try {
      let count = 0
      for (const each of parameters) {
        prepared.run(each)
        if (++count % 2000 === 0) await new Promise(resolve => setImmediate(resolve))
      }
    } finally {
      prepared.free()
    }
  }

  /** Does all of it or nothing. */
  async transaction(operation: () => unknown) {
    this.run("BEGIN IMMEDIATE")
    try {
      await operation()
      this.run("COMMIT")
    } catch (error) {
      this.run("ROLLBACK")
      throw error
    }
  }

  private async persist() {
    const countChanges = () => this.get("SELECT total_changes() AS count")!.count as number
    if (countChanges() !== this.settled) this.isStored = false
    if (this.isStored) return
    const image = this.connection.export()
    this.settled = countChanges()
    this.run("PRAGMA foreign_keys = ON") // off again in the new connection
    const temporary = `${this.filePath}.${process.pid}.tmp`
    await replaceFile(this.filePath, temporary, file => file.writeFile(image))
    this.isStored = true
  }
}
