/** How the files of each kind begin, a character standing for a byte. */
const beginnings: Record<string, RegExp> = {
  "image/png": /^\x89PNG\r\n\x1a\n/,
  "image/jpeg": /^\xff\xd8\xff/,
  "image/gif": /^GIF8[79]a/,
  "image/webp": /^RIFF.{4}WEBP/s,
  "image/avif": /^.{4}ftyp(?:.{4})*?avi[fs]/s,
  // Two letters prove nothing: the length of its header follows, behind a field that is empty.
  "image/bmp": /^BM.{4}\0{4}.{4}[\x0c\x28\x34\x38\x40\x6c\x7c]\0{3}/s,
  "image/x-icon": /^\0\0\x01\0/,
}

/** What kind of picture a file holds, by its content; nothing when it is none, or a drawing. */
export function pictureType(bytes: Uint8Array): string | undefined {
  const start = String.fromCharCode(...bytes.subarray(0, 64))
  return Object.keys(beginnings).find(type => beginnings[type]!.test(start))
}
