import {onOpenWorkspaceFile} from "../../../packages/plugin-core"
import {onApplicationOpenFiles} from "../../services"
import type {OpenFileOptions} from "../../stores"
import {openAskedFile} from "./open-asked-file"

/** Files that the host and plugins ask to open; they wait until the window is ready. */
export function queueForwardedFiles(isReady: () => boolean) {
  let queue: {path: string; options?: OpenFileOptions}[] = []
  let opening = Promise.resolve()

  function drain() {
    if (!isReady()) return
    const taken = queue
    queue = []
    opening = opening.then(async () => {
      for (const {path, options} of taken) await openAskedFile(path, options)
    })
  }

  onApplicationOpenFiles(paths => {
    queue.push(...paths.map(path => ({path})))
    drain()
  })
  const stop = onOpenWorkspaceFile((path, options) => {
    queue.push({path, options})
    drain()
  })
  return {drain, stop}
}
