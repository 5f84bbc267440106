import type {Shortcut} from "../types"

/** What the script in each document needs to know. */
export interface GuardConfig {
  title: string
  /** Address of the window's icon, for pages that name none. */
  icon?: string
  /** Address of the folder of our own pages, with a slash at the end. */
  pages: string
  isApplicationPage: boolean
  shortcuts: Shortcut[]
}

/** What it tells the shell. */
export type GuardReport =
  | {type: "state"; isFocused: boolean}
  | {type: "shortcut"; index: number; isRepeat: boolean}
  | {type: "link"; url: string}
  /** What makes the event of a key for the page, pressed in a frame that has a process of its own. */
  | {type: "frame-key"; pressed: {key: string; code: string}}
