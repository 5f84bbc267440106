import {clockTime, i18n} from "../../i18n"

/** A plugin or a theme in its library's list. */
export interface LibraryRow {
  id: string
  name: string
  version: string
  description: string
  image?: string
  /** Shown where it has no image. */
  initial: string
  tone?: string
  /** What the user should know of it: a newer version, or what it needs. */
  marks: string[]
  state: string
  /** Whether it is in use. */
  isLit: boolean
}

/** Whether one of the texts holds what the user looks for. */
export const matches = (search: string, ...texts: string[]) =>
  texts.join(" ").toLowerCase().includes(search.trim().toLowerCase())

/** Hours and minutes, as the interface language writes them. */
export const timeOfDay = (time: number) =>
  new Date(time).toLocaleTimeString(i18n.global.locale.value === "en" ? "en-US" : "zh-CN", clockTime())
