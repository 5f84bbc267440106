import {nextTick} from "vue"

let openings = 0

/** Opens a file from a tool of the sidebar, which stays with that tool. */
export async function openBesideTool<Result>(open: () => Promise<Result>): Promise<Result> {
  openings++
  try {
    return await open()
  } finally {
    await nextTick()
    openings--
  }
}

export const isOpenedByTool = () => openings > 0
