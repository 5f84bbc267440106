/*
 * Builds the schemas with which tools declare their arguments and checks values against them.
 * validateToolArguments starts findMisfit at the root, which hands objects to misfitInObject and
 * arrays to misfitIn; both call it again for what lies inside. The first misfit comes back up as a
 * path, and undefined means that the value fits. Only validateToolArguments turns a path into an
 * error.
 */
import {isRecord} from "../../../packages/core"
import {HostToolError} from "./tool-error"

/** The part of JSON Schema in which the tools describe their arguments. */
export interface ParameterSchema {
  type?: "object" | "array" | "string" | "integer" | "number" | "boolean"
  /** Exactly one of these fits. Nothing else of the node counts. */
  oneOf?: ParameterSchema[]
  enum?: unknown[]
  properties?: Record<string, ParameterSchema>
  required?: string[]
  additionalProperties?: boolean
  items?: ParameterSchema
  minItems?: number
  maxItems?: number
  minLength?: number
  maxLength?: number
  minimum?: number
  maximum?: number
}

/**
 * The empty string doesn't fit, so a field that may be empty has to write out its own schema.
 */
export const stringSchema = (maxLength = 200): ParameterSchema => ({type: "string", minLength: 1, maxLength})

export const integerSchema = (minimum: number, maximum: number): ParameterSchema => ({
  type: "integer",
  minimum,
  maximum,
})

export const strictObjectSchema = (
  properties: Record<string, ParameterSchema> = {},
  required: string[] = [],
): ParameterSchema => ({type: "object", properties, required, additionalProperties: false})

const isBetween = (value: number, least = Number.NEGATIVE_INFINITY, most = Number.POSITIVE_INFINITY) =>
  value >= least && value <= most

/**
 * All items share one path, so a bad third glob is reported as "includes[]" under its parent,
 * without its index.
 */
const misfitIn = (items: unknown[], schema: ParameterSchema, path: string): string | undefined => {
  for (const item of items) {
    const misfit = findMisfit(schema, item, path)
    if (misfit !== undefined) return misfit
  }
}

function misfitInObject(
  {properties = {}, required = [], additionalProperties}: ParameterSchema,
  value: Record<string, unknown>,
  path: string,
): string | undefined {
  // A missing member is reported with the path of the object, not with the missing name.
  // Object.hasOwn keeps inherited names such as "toString" from counting as present.
  if (!required.every(name => Object.hasOwn(value, name))) return path
  for (const [name, member] of Object.entries(value)) {
    const isKnown = Object.hasOwn(properties, name)
    // Unknown members are refused only where additionalProperties is exactly false; elsewhere they
    // pass unchecked.
    if (!isKnown && additionalProperties === false) return path
    const misfit = isKnown ? findMisfit(properties[name]!, member, `${path}.${name}`) : undefined
    if (misfit !== undefined) return misfit
  }
}

/** The place of the first value that doesn't fit. */
function findMisfit(schema: ParameterSchema, value: unknown, path: string): string | undefined {
  const {type, oneOf, minLength, maxLength, minimum, maximum, minItems, maxItems, items} = schema
  const unless = (fits: boolean) => (fits ? undefined : path)
  // Options are tried just for whether they fit, so their inner paths are dropped. Two fitting
  // options fail as well: 3 fits both an integer and a number option.
  if (oneOf) return unless(oneOf.filter(option => findMisfit(option, value, "") === undefined).length === 1)
  if (schema.enum && !schema.enum.includes(value)) return path
  // A schema without a type reaches the end of the switch, so any value that passed enum fits.
  switch (type) {
    case "object":
      return isRecord(value) ? misfitInObject(schema, value, path) : path
    case "array":
      if (!Array.isArray(value) || !isBetween(value.length, minItems, maxItems)) return path
      return items && misfitIn(value, items, `${path}[]`)
    case "string":
      return unless(typeof value === "string" && isBetween(value.length, minLength, maxLength))
    case "integer":
      // isSafeInteger is false for anything but a number, which makes the cast after it sound.
      return unless(Number.isSafeInteger(value) && isBetween(value as number, minimum, maximum))
    case "number":
      return unless(Number.isFinite(value) && isBetween(value as number, minimum, maximum))
    case "boolean":
      return unless(typeof value === "boolean")
  }
}

export function validateToolArguments(schema: ParameterSchema, value: unknown, path: string) {
  const misfit = findMisfit(schema, value, path)
  if (misfit !== undefined) throw new HostToolError("INVALID_ARGUMENTS", `Invalid ${misfit}`)
}
