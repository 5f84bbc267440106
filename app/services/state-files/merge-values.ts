import {isRecord} from "../../../packages/core"

type Json = unknown
type JsonObject = Record<string, Json>

const isSameJson = (a: Json, b: Json) => a === b || JSON.stringify(a) === JSON.stringify(b)

const isTextList = (value: Json): value is string[] =>
  Array.isArray(value) && value.every(entry => typeof entry === "string")

function mergeObjects(base: JsonObject, ours: JsonObject, theirs: JsonObject, levels: number): JsonObject {
  const keys = [...new Set([...Object.keys(ours), ...Object.keys(theirs)])]
  const merged = keys.map(key => [key, mergeValues(base[key], ours[key], theirs[key], levels)])
  return Object.fromEntries(merged.filter(([, value]) => value !== undefined))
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
 * @param levels how deep objects are joined; those below change as a whole
 */
export function mergeValues(base: Json, ours: Json, theirs: Json, levels: number): Json {
  if (isSameJson(ours, base)) return theirs
  if (isSameJson(theirs, base)) return ours
  if (levels && isRecord(base) && isRecord(ours) && isRecord(theirs))
    return mergeObjects(base, ours, theirs, levels - 1)
  if (isTextList(base) && isTextList(ours) && isTextList(theirs)) return mergeLists(base, ours, theirs)
  return ours
}
