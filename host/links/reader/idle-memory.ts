import {getHeapStatistics, setFlagsFromString} from "node:v8"
import {runInNewContext} from "node:vm"

/** Milliseconds without work after which memory is given back. */
const IDLE_TIME = 5000
/** Less than this isn't worth the effort, in bytes. */
const WORTHWHILE = 32 * 1024 * 1024

const heapSize = () => getHeapStatistics().total_heap_size

setFlagsFromString("--expose-gc")
const collect: () => void = runInNewContext("gc")

let timer: NodeJS.Timeout | undefined
let sizeAfterwards = 0

/**
 * A thread that has nothing to do keeps what it needed for its last work, hundreds of megabytes after a large note: it
 * gives that back some time after the last call of this function.
 */
export function giveMemoryBackLater() {
  clearTimeout(timer)
  timer = setTimeout(() => {
    if (heapSize() - sizeAfterwards < WORTHWHILE) return
    collect()
    // The first time makes room, the second one returns it to the system.
    timer = setTimeout(() => {
      collect()
      sizeAfterwards = heapSize()
    }, IDLE_TIME).unref()
  }, IDLE_TIME).unref()
}
