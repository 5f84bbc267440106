/**
 * Messages between page and host as WebSocket frames: JSON, with marks for what JSON lacks. Text frames
 * carry everything but byte arrays; a message with byte arrays is a binary frame:
 * the JSON's length (32 bits, little endian), the JSON, the bytes one after the other.
 */
type Marked = {$: string; value?: unknown}

const mark = (kind: string, value?: unknown): Marked => ({$: kind, value})

/** Answers the value itself where JSON carries it unchanged, so that large plain data is never copied. */
function pack(value: unknown, bytes: Uint8Array[]): unknown {
  switch (typeof value) {
    case "string":
    case "boolean":
      return value
    case "number":
      return Number.isFinite(value) ? value : mark("number", String(value))
    case "undefined":
      return mark("undefined")
    case "bigint":
      return mark("bigint", String(value))
    case "function":
    case "symbol":
      throw new TypeError(`A ${typeof value} cannot be sent`)
  }
  if (value === null) return value
  if (Array.isArray(value)) return packArray(value, bytes)
  if (value instanceof Date) return mark("date", value.getTime())
  if (value instanceof Map) return mark("map", packArray([...value], bytes))
  if (value instanceof Set) return mark("set", packArray([...value], bytes))
  if (value instanceof ArrayBuffer) return packBytes(new Uint8Array(value), bytes)
  if (ArrayBuffer.isView(value))
    return packBytes(new Uint8Array(value.buffer, value.byteOffset, value.byteLength), bytes)
  if (value instanceof Error) return mark("error", packError(value))
  return packObject(value as Record<string, unknown>, bytes)
}

function packArray(values: unknown[], bytes: Uint8Array[]): unknown[] {
  let copy: unknown[] | undefined
  for (let index = 0; index < values.length; index++) {
    const packed = pack(values[index], bytes)
    if (packed !== values[index]) copy ??= values.slice()
    if (copy) copy[index] = packed
  }
  return copy ?? values
}

function packObject(value: Record<string, unknown>, bytes: Uint8Array[]): unknown {
  let copy: Record<string, unknown> | undefined
  for (const key of Object.keys(value)) {
    const member = value[key]
    if (member === undefined) continue // JSON leaves it out, which reads the same
    const packed = pack(member, bytes)
    if (packed === member) continue
    copy ??= {...value}
    copy[key] = packed
  }
  return "$" in value ? mark("object", copy ?? value) : (copy ?? value)
}

function packBytes(value: Uint8Array, bytes: Uint8Array[]) {
  bytes.push(value)
  return mark("bytes", value.length)
}

/** What of an error reaches the other side: class instances don't, codes do. */
export function packError(error: unknown): {name: string; message: string; code?: string | number} {
  if (!(error instanceof Error)) return {name: "Error", message: String(error)}
  const {name, message, code} = error as Error & {code?: string | number}
  return {name, message, code}
}

export function unpackError({name, message, code}: ReturnType<typeof packError>): Error {
  const error = new Error(message)
  error.name = name
  return code === undefined ? error : Object.assign(error, {code})
}

type Reader = (length: number) => Uint8Array

function unpack(value: unknown, read: Reader): unknown {
  if (typeof value !== "object" || value === null) return value
  if (Array.isArray(value)) {
    for (let index = 0; index < value.length; index++) value[index] = unpack(value[index], read)
    return value
  }
  return "$" in value ? unmark(value as Marked, read) : unpackMembers(value as Record<string, unknown>, read)
}

function unpackMembers(value: Record<string, unknown>, read: Reader) {
  for (const key of Object.keys(value)) value[key] = unpack(value[key], read)
  return value
}

function unmark({$: kind, value}: Marked, read: Reader): unknown {
  switch (kind) {
    case "undefined":
      return undefined
    case "number":
      return Number(value)
    case "bigint":
      return BigInt(value as string)
    case "date":
      return new Date((value as number | null) ?? Number.NaN)
    case "map":
      return new Map(unpack(value, read) as [unknown, unknown][])
    case "set":
      return new Set(unpack(value, read) as unknown[])
    case "bytes":
      return read(value as number)
    case "error":
      return unpackError(value as ReturnType<typeof packError>)
    default:
      return unpackMembers(value as Record<string, unknown>, read)
  }
}

/** The envelope's first member tells whether anything in it is marked; unmarked messages are parsed only. */
export function encode(message: unknown[]): string | Uint8Array<ArrayBuffer> {
  const bytes: Uint8Array[] = []
  const packed = pack(message, bytes)
  const json = JSON.stringify([packed === message ? 0 : 1, packed])
  if (!bytes.length) return json
  const head = new TextEncoder().encode(json)
  const frame = new Uint8Array(bytes.reduce((length, part) => length + part.length, 4 + head.length))
  new DataView(frame.buffer).setUint32(0, head.length, true)
  let offset = 4
  for (const part of [head, ...bytes]) {
    frame.set(part, offset)
    offset += part.length
  }
  return frame
}

export function decode(frame: string | Uint8Array): unknown[] {
  if (typeof frame === "string") {
    const [isMarked, message] = JSON.parse(frame) as [number, unknown[]]
    return isMarked ? (unpack(message, () => new Uint8Array()) as unknown[]) : message
  }
  let offset = 4 + new DataView(frame.buffer, frame.byteOffset).getUint32(0, true)
  const [, message] = JSON.parse(new TextDecoder().decode(frame.subarray(4, offset))) as [number, unknown]
  return unpack(message, length => frame.slice(offset, (offset += length))) as unknown[]
}
