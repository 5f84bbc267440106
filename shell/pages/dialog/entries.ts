/*
 * Decides which entries of a folder the picker shows and in what order, and formats names, sizes
 * and dates in the page's language.
 */
import type {FolderEntry, PickerOptions} from "../../dialogs/messages"
import type {FileFilter} from "../../types"
import {language} from "./host"

const names = new Intl.Collator(language, {numeric: true, sensitivity: "base"})
const dates = new Intl.DateTimeFormat(language, {dateStyle: "medium", timeStyle: "short"})

/**
 * Lower case and without the dot: "a.tar.GZ" gives "gz". A leading dot starts no extension, so
 * ".profile" gives "".
 */
export const extensionOf = (name: string) => /[^.]\.([^.]+)$/.exec(name)?.[1]?.toLowerCase() ?? ""

const fits = (name: string, filter?: FileFilter) =>
  !filter ||
  filter.extensions.includes("*") ||
  filter.extensions.some(extension => extension.toLowerCase() === extensionOf(name))

interface Shown {
  kind: PickerOptions["kind"]
  filter?: FileFilter
  withHidden: boolean
}

/** What a folder shows: folders first, names as people sort them. */
export function shownEntries(entries: FolderEntry[], {kind, filter, withHidden}: Shown): FolderEntry[] {
  // Filtering makes a new array, so sorting leaves the listing itself in its order.
  return entries
    .filter(({name}) => withHidden || !name.startsWith("."))
    .filter(({name, isFolder}) => isFolder || (kind !== "folder" && fits(name, filter)))
    .sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || names.compare(a.name, b.name))
}

/** The name as it will be saved: with the filter's extension when it has none that fits. */
export function withExtension(name: string, filter?: FileFilter): string {
  // With "md", "plan" becomes "plan.md" and "plan.txt" becomes "plan.txt.md"; a "*" among the
  // extensions leaves names alone.
  const extension = filter?.extensions[0]
  return !extension || fits(name, filter) ? name : `${name}.${extension}`
}

export function formatSize(bytes: number): string {
  const units = ["B", "KB", "MB", "GB", "TB"]
  let unit = 0
  let value = bytes
  // Steps of 1000, with one decimal below 10: 999 gives "999 B", 1500 "1.5 KB" and 12345 "12 KB".
  for (; value >= 1000 && unit < units.length - 1; unit++) value /= 1000
  return `${value < 10 && unit ? value.toFixed(1) : Math.round(value)} ${units[unit]}`
}

export const formatDate = (time: number) => dates.format(time)
