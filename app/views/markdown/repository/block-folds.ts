import type {BlockFolding} from "../../../../editor/api"
import {useFileTreeStore} from "../../../stores"
import {WorkspaceFolds} from "./workspace-folds"

/** Folded blocks of the files of the current workspace. */
export class BlockFolds {
  private current?: {root: string; state: WorkspaceFolds; loaded: Promise<WorkspaceFolds>}

  /** Loads the state of the workspace that the window shows now. */
  private async ensureWorkspaceState(): Promise<WorkspaceFolds | undefined> {
    const root = useFileTreeStore().workDir
    if (!root) return undefined
    if (this.current?.root !== root) {
      this.current?.state.dispose()
      const state = new WorkspaceFolds(root)
      const loaded = state.load()
      this.current = {root, state, loaded}
      loaded.catch(() => {
        if (this.current?.state === state) this.current = undefined
      })
    }
    return this.current!.loaded
  }

  /**
   * The folds of a file. They are there a moment later: a note never waits for them.
   * @param onLoaded called when something is folded
   */
  foldingFor(path: string, sessionId: string, onLoaded: () => void): BlockFolding {
    let folds: BlockFolding | undefined
    let hasAny = false
    const load = async () => {
      const state = await this.ensureWorkspaceState()
      if (!state) return undefined
      const id = await state.resolveFileId(path, sessionId)
      hasAny = state.hasFolds(id, path)
      folds = state.foldingFor(id, path)
      return folds
    }
    const loaded = load().catch(error => {
      console.error("Could not read block folds", error)
      return undefined
    })
    loaded.then(() => hasAny && onLoaded())
    return {
      isCollapsed: block => folds?.isCollapsed(block) ?? false,
      setCollapsed(block, collapsed) {
        if (folds) folds.setCollapsed(block, collapsed)
        else loaded.then(late => late?.setCollapsed(block, collapsed))
      },
    }
  }

  async flush() {
    const state = this.current?.state
    if (state) await Promise.all([state.registry.save(), state.folds.save()])
  }

  async forget(path: string) {
    await (await this.ensureWorkspaceState())?.forget(path)
  }
}
