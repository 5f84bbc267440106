import {copyFile, mkdir, readFile} from "node:fs/promises"
import {dirname} from "node:path"
import type {BindParams, Database, ParamsObject, SqlJsStatic} from "sql.js"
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

  run(statement: string, parameters?: BindParams) {
    this.connection.run(statement, parameters)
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
    // Exporting opens the connection anew, so this counts what has changed since.
    if (this.get("SELECT total_changes() AS count")!.count !== 0) this.isStored = false
    if (this.isStored) return
    const image = this.connection.export()
    this.run("PRAGMA foreign_keys = ON") // off again in the new connection
    const temporary = `${this.filePath}.${process.pid}.tmp`
    await replaceFile(this.filePath, temporary, file => file.writeFile(image))
    this.isStored = true
  }
}
