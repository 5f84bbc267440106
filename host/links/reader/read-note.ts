import {readWhole} from "../../read-file"

/** The text as positions in it are counted. A mark of the encoding is no part of the first line, but keeps its place. */
export const normalizeNote = (text: string) => text.replace(/\r\n?/g, "\n").replace(/^\ufeff/, " ")

/** The text of a note; nothing when it can't be read. The next change of the file tries again. */
export const readNote = (path: string): Promise<string | undefined> =>
  readWhole(path).then(
    bytes => normalizeNote(bytes.toString()),
    () => undefined,
  )
