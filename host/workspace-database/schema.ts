/**
 * Lays out the tables for link graphs, outline and fold states, and migration marks. This column
 * opens every table but `graph_workspaces`, so deleting a workspace's row takes everything it owns
 * along. Links refer to `graph_files` at both ends: a link to an unknown file is refused, and
 * deleting a file deletes its links. All of that works only while the connection has
 * `foreign_keys` on, which SQLite leaves off by default. As the statements create only what
 * doesn't exist, a column added to one of them does not reach a table that is already in a user's
 * file.
 */
const workspace = "workspace_id TEXT NOT NULL REFERENCES graph_workspaces(id) ON DELETE CASCADE"

/** Run at every opening. */
export const schema = `
CREATE TABLE IF NOT EXISTS graph_workspaces (
  id TEXT PRIMARY KEY,
  root TEXT NOT NULL UNIQUE,
  schema_version INTEGER NOT NULL,
  generated_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
);
CREATE TABLE IF NOT EXISTS graph_files (
  ${workspace},
  path TEXT NOT NULL,
  name TEXT NOT NULL,
  title TEXT NOT NULL,
  extension TEXT NOT NULL,
  size INTEGER NOT NULL DEFAULT 0,
  modified_at TEXT NOT NULL,
  PRIMARY KEY (workspace_id, path)
);
CREATE INDEX IF NOT EXISTS graph_files_workspace_path ON graph_files (workspace_id, path);
CREATE TABLE IF NOT EXISTS graph_links (
  ${workspace},
  source_path TEXT NOT NULL,
  target_path TEXT NOT NULL,
  PRIMARY KEY (workspace_id, source_path, target_path),
  FOREIGN KEY (workspace_id, source_path) REFERENCES graph_files (workspace_id, path) ON DELETE CASCADE,
  FOREIGN KEY (workspace_id, target_path) REFERENCES graph_files (workspace_id, path) ON DELETE CASCADE
);
CREATE INDEX IF NOT EXISTS graph_links_workspace_source ON graph_links (workspace_id, source_path);
CREATE INDEX IF NOT EXISTS graph_links_workspace_target ON graph_links (workspace_id, target_path);
CREATE TABLE IF NOT EXISTS workspace_aliases (
  ${workspace},
  root TEXT NOT NULL,
  last_seen_at TEXT NOT NULL,
  PRIMARY KEY (workspace_id, root)
);
CREATE TABLE IF NOT EXISTS outline_states (
  ${workspace},
  file_path TEXT NOT NULL,
  expanded_json TEXT NOT NULL,
  revision INTEGER NOT NULL DEFAULT 1,
  updated_at TEXT NOT NULL,
  PRIMARY KEY (workspace_id, file_path)
);
CREATE TABLE IF NOT EXISTS block_fold_states (
  ${workspace},
  file_path TEXT NOT NULL,
  folds_json TEXT NOT NULL,
  revision INTEGER NOT NULL DEFAULT 1,
  updated_at TEXT NOT NULL,
  PRIMARY KEY (workspace_id, file_path)
);
CREATE TABLE IF NOT EXISTS state_migrations (
  ${workspace},
  migration_key TEXT NOT NULL,
  source_version TEXT NOT NULL,
  completed_at TEXT NOT NULL,
  PRIMARY KEY (workspace_id, migration_key)
);
PRAGMA user_version = 2;
`
