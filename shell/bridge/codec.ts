/**
 * Messages between page and host as WebSocket frames.
 *
 * Text frame: one line of JSON, with marks for what JSON lacks; behind it, as they are, the message's long
 * texts one after the other. Binary frame, for messages with byte arrays: the length of such a text frame
 * (32 bits, little endian), the text frame, the bytes one after the other.
 */
type Marked = {$: string; value?: unknown}

/** What travels behind the JSON, in the order of its marks. */
interface Attachments {
  texts: string[]
  bytes: Uint8Array[]
}

/** Texts from this length on are not worth escaping and parsing. */
const longText = 50_000

/** Half of a surrogate pair would not survive a frame; JSON escapes it. */
const isWellFormed = (text: string) => (text as string & {isWellFormed(): boolean}).isWellFormed()

const mark = (kind: string, value?: unknown): Marked => ({$: kind, value})

/** Answers the value itself where JSON carries it unchanged, so that large plain data is never copied. */
function pack(value: unknown, attachments: Attachments): unknown {
  switch (typeof value) {
    case "string":
      if (value.length < longText || !isWellFormed(value)) return value
      attachments.texts.push(value)
      return mark("text", value.length)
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
  if (Array.isArray(value)) return packArray(value, attachments)
  if (value instanceof Date) return mark("date", value.getTime())
  if (value instanceof Map) return mark("map", packArray([...value], attachments))
  if (value instanceof Set) return mark("set", packArray([...value], attachments))
  if (value instanceof ArrayBuffer) return packBytes(new Uint8Array(value), attachments)
  if (ArrayBuffer.isView(value))
    return packBytes(new Uint8Array(value.buffer, value.byteOffset, value.byteLength), attachments)
  if (value instanceof Error) return mark("error", packError(value))
  return packObject(value as Record<string, unknown>, attachments)
}

function packArray(values: unknown[], attachments: Attachments): unknown[] {
  let copy: unknown[] | undefined
  for (let index = 0; index < values.length; index++) {
    const packed = pack(values[index], attachments)
    if (packed !== values[index]) copy ??= values.slice()
    if (copy) copy[index] = packed
  }
  return copy ?? values
}

function packObject(value: Record<string, unknown>, attachments: Attachments): unknown {
  let copy: Record<string, unknown> | undefined
  for (const key of Object.keys(value)) {
    const member = value[key]
    if (member === undefined) continue // JSON leaves it out, which reads the same
    const packed = pack(member, attachments)
    if (packed === member) continue
    copy ??= {...value}
    copy[key] = packed
  }
  return "$" in value ? mark("object", copy ?? value) : (copy ?? value)
}

function packBytes(value: Uint8Array, attachments: Attachments) {
  attachments.bytes.push(value)
  return mark("bytes", value.length)
}

interface PackedError {
  name: string
  message: string
  code?: string | number
  /** Names the text that people read in its place, … */
  key?: string
  /** … and what that is about. */
  about?: string
}

/** What of an error reaches the other side: class instances don't, codes and names of texts do. */
export function packError(error: unknown): PackedError {
  if (!(error instanceof Error)) return {name: "Error", message: String(error)}
  const {name, message, code, key, about} = error as Error & PackedError
  return {name, message, ...(code !== undefined && {code}), ...(key !== undefined && {key, about})}
}

export function unpackError({message, ...rest}: PackedError): Error {
  return Object.assign(new Error(message), rest)
}

/** Takes the next attachment of its kind. */
interface Reader {
  text(length: number): string
  bytes(length: number): Uint8Array
}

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
    case "text":
      return read.text(value as number)
    case "bytes":
      return read.bytes(value as number)
    case "error":
      return unpackError(value as ReturnType<typeof packError>)
    default:
      return unpackMembers(value as Record<string, unknown>, read)
  }
}

/** The envelope's first member tells whether anything in it is marked; unmarked messages are parsed only. */
export function encode(message: unknown[]): string | Uint8Array<ArrayBuffer> {
  const attachments: Attachments = {texts: [], bytes: []}
  const packed = pack(message, attachments)
  const json = JSON.stringify([packed === message ? 0 : 1, packed])
  const {texts, bytes} = attachments
  const text = texts.length ? `${json}\n${texts.join("")}` : json
  if (!bytes.length) return text
  const head = new TextEncoder().encode(text)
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
  let offset = 0
  const bytes = (length: number) => new Uint8Array((frame as Uint8Array).subarray(offset, (offset += length)))
  if (typeof frame === "string") return decodeText(frame, bytes)
  const start = 4
  offset = start + new DataView(frame.buffer, frame.byteOffset).getUint32(0, true)
  return decodeText(new TextDecoder().decode(frame.subarray(start, offset)), bytes)
}

function decodeText(frame: string, bytes: Reader["bytes"]): unknown[] {
  if (frame.startsWith("[0")) return (JSON.parse(frame) as [0, unknown[]])[1]
  const end = frame.indexOf("\n") // JSON itself holds no line break
  const [, message] = JSON.parse(end < 0 ? frame : frame.slice(0, end)) as [1, unknown[]]
  let offset = end + 1
  return unpack(message, {bytes, text: length => frame.slice(offset, (offset += length))}) as unknown[]
}
