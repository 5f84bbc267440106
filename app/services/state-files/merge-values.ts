import {isRecord} from "./checks"

type Json = unknown
type JsonObject = Record<string, Json>

const isSameJson = (a: Json, b: Json) => a === b || JSON.stringify(a) === JSON.stringify(b)

const isTextList = (value: Json): value is string[] =>
  Array.isArray(value) && value.every(entry => typeof entry === "string")

function mergeObjects(base: JsonObject, ours: JsonObject, theirs: JsonObject): JsonObject {
  const merged: JsonObject = {}
  for (const key of new Set([...Object.keys(ours), ...Object.keys(theirs)])) {
    const isOurs = !isSameJson(ours[key], base[key])
    const value = isOurs ? ours[key] : theirs[key]
    if (value !== undefined) merged[key] = value
  }
  return merged
}

/** New entries stand at the front in lists with the newest first, else at the end. */
function mergeLists(base: string[], ours: string[], theirs: string[]): string[] {
  const front = base.length ? ours.slice(0, Math.max(0, ours.indexOf(base[0]!))) : ours
  const isRemoved = (entry: string) =>
    base.includes(entry) && !front.includes(entry) && !(ours.includes(entry) && theirs.includes(entry))
  return [...new Set([...front, ...theirs, ...ours])].filter(entry => !isRemoved(entry))
}

/**
 * Joins what this window and another one made of the same value, so that neither undoes the other. Entries
 * of objects and of text lists are joined one by one; of anything else, this window's change counts.
 * @param base the value from which this window started
 */
export function mergeValues(base: Json, ours: Json, theirs: Json): Json {
  if (theirs === undefined || isSameJson(ours, theirs)) return ours
  if (isSameJson(ours, base)) return theirs
  if (isRecord(base) && isRecord(ours) && isRecord(theirs)) return mergeObjects(base, ours, theirs)
  if (isTextList(base) && isTextList(ours) && isTextList(theirs)) return mergeLists(base, ours, theirs)
  return ours
}
