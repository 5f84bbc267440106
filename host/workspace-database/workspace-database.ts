/*
 * Turns link graphs, outlines, folds and migration marks into rows of a `StoredDatabase` and back.
 * Each public operation goes through its queue, so operations run one after another and the file
 * is written once an operation has changed something worth storing. Changes, except the mere
 * sighting of a workspace, run in a transaction inside that turn. Rows belong to a workspace whose
 * id is derived from its root, and `ensureWorkspace` must have made that row before others can
 * refer to it.
 */
import {createHash} from "node:crypto"
import {isDeepStrictEqual} from "node:util"
import type {SqlValue} from "sql.js"
import {isRecord} from "../../packages/core"
import type {GraphIndex, GraphNode} from "../../packages/core/channels/graph"
import type {BlockFolds, OutlineStates} from "../../packages/core/channels/user-state"
import {StoredDatabase} from "./stored-database"

const now = () => new Date().toISOString()

/** Two texts for one folder are two workspaces. */
const workspaceId = (root: string) => createHash("sha256").update(root).digest("hex")

/**
 * Broken JSON becomes undefined, which `statesOf` leaves out, so one bad entry doesn't keep the
 * others from loading.
 */
function parse(json: unknown): unknown {
  try {
    return JSON.parse(json as string)
  } catch {
    return undefined
  }
}

/** The rows that aren't among some others. */
function without(rows: SqlValue[][], others: SqlValue[][]) {
  // The separator keeps columns apart: without it, "a" and "bc" would equal "ab" and "c". Numbers
  // are compared as text.
  const keyOf = (row: SqlValue[]) => row.join("\0")
  const known = new Set(others.map(keyOf))
  return rows.filter(row => !known.has(keyOf(row)))
}

/**
 * Table and column are pasted in because SQL can't bind names, so they must be constants of the
 * code. The values to bind are id, path, JSON and time, in this order. The revision starts at 1
 * and rises with every save, even of the same value.
 */
const saveState = (table: string, column: string) => `
  INSERT INTO ${table} (workspace_id, file_path, ${column}, revision, updated_at) VALUES (?, ?, ?, 1, ?)
  ON CONFLICT (workspace_id, file_path) DO UPDATE
  SET ${column} = excluded.${column}, revision = revision + 1, updated_at = excluded.updated_at`

const saveOutlineState = saveState("outline_states", "expanded_json")
const saveFoldState = saveState("block_fold_states", "folds_json")

/** The link graph of every workspace, and what the user has expanded and folded in its files. */
export class WorkspaceDatabase {
  private constructor(private readonly database: StoredDatabase) {}

  static async open(filePath: string) {
    return new WorkspaceDatabase(await StoredDatabase.open(filePath))
  }

  get filePath() {
    return this.database.filePath
  }

  /** Null for a workspace that was never seen. */
  load(root: string): Promise<GraphIndex | null> {
    const {database} = this
    // Reading waits its turn as well: a large save lets other work run between its rows, and on
    // the shared connection a read would see it half done.
    return database.enqueue(() => {
      // Looks only, without `ensureWorkspace`, so that an unknown root stays unknown.
      const workspace = database.get("SELECT * FROM graph_workspaces WHERE root = ?", [root])
      // Covers both a missing row and an index saved with another schema version.
      if (workspace?.schema_version !== 1) return null
      // The rows carry no names: the columns here, the tuple type and the destructuring below must
      // keep one order.
      const files = database.values(
        `SELECT path, name, title, extension, size, modified_at FROM graph_files
         WHERE workspace_id = ? ORDER BY path`,
        [workspace.id!],
      ) as [string, string, string, string, number, string][]
      const links = database.values(
        `SELECT source_path, target_path FROM graph_links
         WHERE workspace_id = ? ORDER BY source_path, target_path`,
        [workspace.id!],
      ) as [string, string][]
      const edges = links.map(([source, target]) => ({source, target}))
      const nodes = files.map(
        ([path, name, title, extension, size, modifiedAt]): GraphNode => ({
          path,
          name,
          title,
          extension,
          size,
          modifiedAt,
          outgoing: [],
          incoming: [],
        }),
      )
      // Finds both ends of a link directly, where searching the nodes for each link would take far
      // longer in a large workspace.
      const byPath = new Map(nodes.map(node => [node.path, node]))
      for (const {source, target} of edges) {
        // The links come sorted, so both lists do too. A file that links to itself gets its own
        // path in each.
        byPath.get(source)?.outgoing.push(target)
        byPath.get(target)?.incoming.push(source)
      }
      return {schemaVersion: 1, workspace: root, generatedAt: workspace.generated_at as string, nodes, edges}
    })
  }

  /** Replaces the workspace's index. A link to or from a file that is no node throws and changes nothing. */
  save({workspace, schemaVersion, generatedAt, nodes, edges}: GraphIndex): Promise<void> {
    const {database} = this
    return database.enqueue(() =>
      database.transaction(async () => {
        // Comes first because file and link rows refer to this id.
        const id = this.ensureWorkspace(workspace)
        const values = [schemaVersion, generatedAt, id]
        // Done with `run`, not `note`, so every save counts as a change and writes the file, even
        // when no file or link differs.
        database.run("UPDATE graph_workspaces SET schema_version = ?, generated_at = ? WHERE id = ?", values)
        // Only what differs: writing a large workspace takes seconds, in which the host does nothing else.
        const change = (statement: string, rows: SqlValue[][]) =>
          database.runMany(
            statement,
            rows.map(row => [id, ...row]),
          )
        // The columns must stand in the order of `files` below: whole rows are compared, and
        // another order would make each file look changed.
        const knownFiles = database.values(
          "SELECT path, name, title, extension, size, modified_at FROM graph_files WHERE workspace_id = ?",
          [id],
        )
        const files = nodes.map(({path, name, title, extension, size, modifiedAt}) => [
          path,
          name,
          title,
          extension,
          size,
          modifiedAt,
        ])
        // Only the path decides whether a file is gone. With whole rows, one whose size went from
        // 3 to 4 would be deleted, and its links with it.
        const paths = (files: SqlValue[][]) => files.map(file => file.slice(0, 1))
        await change(
          "DELETE FROM graph_files WHERE workspace_id = ? AND path = ?",
          without(paths(knownFiles), paths(files)),
        )
        // New and changed files alike: a row with size 4 isn't among the known ones with size 3,
        // so it is sent and updates the old one. This must precede the links, which may lead to
        // new files.
        await change(
          `INSERT INTO graph_files (workspace_id, path, name, title, extension, size, modified_at)
           VALUES (?, ?, ?, ?, ?, ?, ?)
           ON CONFLICT (workspace_id, path) DO UPDATE
           SET name = excluded.name, title = excluded.title, extension = excluded.extension,
             size = excluded.size, modified_at = excluded.modified_at`,
          without(files, knownFiles),
        )
        // Those of the files that are gone went with them.
        const knownLinks = database.values(
          "SELECT source_path, target_path FROM graph_links WHERE workspace_id = ?",
          [id],
        )
        // The known links had to be read after the files were deleted. Read earlier, a link to a
        // deleted file would count as known, and the save would succeed without it instead of
        // failing.
        const links = edges.map(({source, target}) => [source, target])
        await change(
          "DELETE FROM graph_links WHERE workspace_id = ? AND source_path = ? AND target_path = ?",
          without(knownLinks, links),
        )
        // A link given twice passes `without` twice, and the conflict clause drops the second. It
        // doesn't cover foreign keys: a link to no file throws here and undoes the whole save.
        await change(
          `INSERT INTO graph_links (workspace_id, source_path, target_path) VALUES (?, ?, ?)
           ON CONFLICT DO NOTHING`,
          without(links, knownLinks),
        )
      }),
    )
  }

  /**
   * An entry whose JSON is not an array is left out, as if the file had no outline state.
   */
  loadOutline(root: string): Promise<OutlineStates> {
    return this.loadStates(root, "outline_states", "expanded_json", value =>
      Array.isArray(value) ? {expandedKeys: value} : undefined,
    )
  }

  saveOutline(root: string, path: string, expandedKeys: string[]): Promise<void> {
    return this.saveOutlineMany(root, {[path]: {expandedKeys}})
  }

  /**
   * Files that `states` doesn't name keep what they have.
   */
  saveOutlineMany(root: string, states: OutlineStates): Promise<void> {
    return this.inWorkspace(root, (id, time) =>
      this.database.runMany(
        saveOutlineState,
        Object.entries(states).map(([path, state]) => [id, path, JSON.stringify(state.expandedKeys), time]),
      ),
    )
  }

  loadBlockFolds(root: string): Promise<Record<string, BlockFolds>> {
    return this.loadStates(root, "block_fold_states", "folds_json", value =>
      isRecord(value) ? value : undefined,
    )
  }

  /** Folds without members remove the file's entry. */
  saveBlockFolds(root: string, path: string, folds: BlockFolds): Promise<void> {
    return this.inWorkspace(root, (id, time) => {
      // The promise is returned so that the transaction commits only after the rows are written.
      if (Object.keys(folds).length) return this.storeFolds(id, {[path]: folds}, time)
      this.database.run("DELETE FROM block_fold_states WHERE workspace_id = ? AND file_path = ?", [id, path])
    })
  }

  /** Entries without members are skipped. */
  saveBlockFoldsMany(root: string, folds: Record<string, BlockFolds>): Promise<void> {
    return this.inWorkspace(root, (id, time) => this.storeFolds(id, folds, time))
  }

  replaceBlockFolds(root: string, folds: Record<string, BlockFolds>): Promise<void> {
    return this.inWorkspace(root, (id, time) => {
      // Each window does so when it opens the workspace.
      const known = this.statesOf(id, "block_fold_states", "folds_json", value => value)
      // `storeFolds` skips empty entries, so they must not count here either: with {"b.md": {}}
      // the two sides would never be equal.
      const wanted = Object.fromEntries(Object.entries(folds).filter(([, each]) => Object.keys(each).length))
      // Leaves only the sighting of the workspace, which doesn't cause the file to be written. The
      // order of keys makes no difference to the comparison.
      if (isDeepStrictEqual(known, wanted)) return
      // Removes the files that are no longer named; the revisions of those stored again restart at
      // 1.
      this.database.run("DELETE FROM block_fold_states WHERE workspace_id = ?", [id])
      return this.storeFolds(id, folds, time)
    })
  }

  removeBlockFolds(root: string, path: string): Promise<void> {
    return this.saveBlockFolds(root, path, {})
  }

  hasMigration(root: string, key: string): Promise<boolean> {
    const {database} = this
    return database.enqueue(() => {
      // Asking records the workspace too, so `load` answers an empty index for it from then on,
      // not null.
      const id = this.ensureWorkspace(root)
      const statement = "SELECT 1 FROM state_migrations WHERE workspace_id = ? AND migration_key = ?"
      return database.get(statement, [id, key]) !== undefined
    })
  }

  /**
   * Marking the same key again replaces its version and time.
   */
  markMigration(root: string, key: string, sourceVersion: string): Promise<void> {
    return this.inWorkspace(root, (id, time) =>
      this.database.run(
        `INSERT INTO state_migrations (workspace_id, migration_key, source_version, completed_at)
         VALUES (?, ?, ?, ?)
         ON CONFLICT (workspace_id, migration_key) DO UPDATE
         SET source_version = excluded.source_version, completed_at = excluded.completed_at`,
        [id, key, sourceVersion, time],
      ),
    )
  }

  /** Runs a change of the workspace's state, all of it or nothing. */
  private inWorkspace(root: string, change: (id: string, time: string) => unknown): Promise<void> {
    // The transaction lies inside the turn, so the file is written after the commit. `change` must
    // not call a public method and wait for it: that one would queue behind the current turn, and
    // neither would end.
    return this.database.enqueue(() =>
      this.database.transaction(() => change(this.ensureWorkspace(root), now())),
    )
  }

  /**
   * Makes sure the rows for this root exist and returns their id. It uses `note`, so a sighting
   * alone doesn't write the file but is stored with the next real change. Call it within a turn.
   */
  private ensureWorkspace(root: string): string {
    const {database} = this
    const [id, time] = [workspaceId(root), now()]
    // For a known root only `updated_at` moves; the schema version and generation time of its
    // index stay. The id follows from the root, so the existing row has the same one.
    database.note(
      `INSERT INTO graph_workspaces (id, root, schema_version, generated_at, updated_at)
       VALUES (?, ?, 1, ?, ?) ON CONFLICT (root) DO UPDATE SET updated_at = excluded.updated_at`,
      [id, root, time, time],
    )
    // Must come second, as the alias refers to the workspace's row.
    database.note(
      `INSERT INTO workspace_aliases (workspace_id, root, last_seen_at) VALUES (?, ?, ?)
       ON CONFLICT (workspace_id, root) DO UPDATE SET last_seen_at = excluded.last_seen_at`,
      [id, root, time],
    )
    return id
  }

  /**
   * Writes within the caller's transaction, so the caller has to return or await the promise.
   */
  private storeFolds(id: string, folds: Record<string, BlockFolds>, time: string) {
    return this.database.runMany(
      saveFoldState,
      Object.entries(folds)
        .filter(([, each]) => Object.keys(each).length)
        .map(([path, each]) => [id, path, JSON.stringify(each), time]),
    )
  }

  private loadStates<State>(
    root: string,
    table: string,
    column: string,
    read: (value: unknown) => State | undefined,
  ): Promise<Record<string, State>> {
    return this.database.enqueue(() => this.statesOf(this.ensureWorkspace(root), table, column, read))
  }

  /** Leaves out what `read` doesn't recognise. */
  private statesOf<State>(
    id: string,
    table: string,
    column: string,
    read: (value: unknown) => State | undefined,
  ): Record<string, State> {
    // Sorted by path, so the resulting object lists its files in a steady order.
    const rows = this.database.all(`SELECT * FROM ${table} WHERE workspace_id = ? ORDER BY file_path`, [id])
    const states = rows.map(row => [row.file_path as string, read(parse(row[column]))] as const)
    return Object.fromEntries(states.filter((entry): entry is [string, State] => entry[1] !== undefined))
  }
}
