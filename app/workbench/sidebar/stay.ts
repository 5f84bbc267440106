import {samePath} from "../../../packages/core"

/** The file that a tool of the sidebar has opened last: the sidebar stays with that tool. */
let opened = ""

export function stayWith(path: string) {
  opened = path
}

export const isOpenedFromSidebar = (path: string) => samePath(path, opened)
