import {onOpenWorkspaceFile} from "../../../packages/plugin-core"
import {onApplicationOpenFiles} from "../../services"
import {enterAskedFile, openAskedFile} from "./open-asked-file"

/** Files that the host and plugins ask to open; they wait until the window is ready. */
export function queueForwardedFiles(isReady: () => boolean) {
  let queue: (() => Promise<unknown>)[] = []
  let opening = Promise.resolve()

  function drain() {
    if (!isReady()) return
    const taken = queue
    queue = []
    opening = opening.then(async () => {
      for (const open of taken) await open()
    })
  }

  onApplicationOpenFiles(paths => {
    queue.push(...paths.map(path => () => enterAskedFile(path)))
    drain()
  })
  const stop = onOpenWorkspaceFile((path, options) => {
    queue.push(() => openAskedFile(path, options))
    drain()
  })
  return {drain, stop}
}
