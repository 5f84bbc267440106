/** Something to choose in a menu. */
export interface MenuEntry {
  key: string
  label: string
  /** SVG markup, drawn in its own colours. */
  icon?: string
  title?: string
  /** The keys that do the same. */
  shortcut?: string
  /** The one in force. */
  isChecked?: boolean
  isDisabled?: boolean
  isStruck?: boolean
  /** The label is a path: its end stays when there is no room for all of it. */
  isPath?: boolean
  children?: MenuItem[]
}

/** Names the entries below it. */
interface MenuHeading {
  heading: string
}

export type MenuItem = MenuEntry | MenuHeading | "divider"
