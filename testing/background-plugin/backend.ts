import {readdir, readFile, writeFile} from "node:fs/promises"
import {join} from "node:path"
import type {BackendHost} from "@qzlo/plugin-core/backend"

/** What the plugin's view can ask for. */
const methods = {
  where: async (_: unknown, {windowId, serviceRegion}: BackendHost) => ({
    windowId,
    serviceRegion,
    processId: process.pid,
  }),

  /** The tools by which the window that asks can be read. */
  tools: (workspaceRoot: string, {tools}: BackendHost) =>
    tools.list({permission: "read-only", workspaceRoot}),

  /** Adds a line to every note of a folder; with `isStuck` it never finishes. */
  async sign({folder, isStuck}: {folder: string; isStuck?: boolean}, {documents, windowId}: BackendHost) {
    const sign = async () => {
      for (const name of await readdir(folder))
        if (name.endsWith(".md"))
          await writeFile(join(folder, name), `${await readFile(join(folder, name), "utf8")}\nsigned`)
      if (isStuck) await new Promise(() => {})
    }
    await documents.withPrepared(folder, windowId, sign, {silent: true})
  },

  async wait() {
    await new Promise(() => {})
  },

  async fillMemory() {
    const all: unknown[] = []
    for (;;) all.push(new Array(1e6).fill(0))
  },

  async exit() {
    process.exit(1)
  },
}

export const run = (method: keyof typeof methods, payload: never, host: BackendHost) =>
  methods[method](payload, host)
