import {fsApi, initialNotesApi} from "./host"

/** A file of the board goes by its name in the language in which it was made. */
export interface FileNames {
  en: string
  zh: string
}

/** Where a file of the board lies in the notes folder: under the first of its names that exists, if any does. */
export async function findFile(names: FileNames): Promise<string | undefined> {
  const folder = await initialNotesApi.get()
  for (const name of Object.values(names)) {
    const path = await fsApi.join(folder, name)
    if (await fsApi.exists(path)) return path
  }
}

/** Where such a file is, or will be once something is written in it. Its folder exists afterwards. */
export async function placeFor(names: FileNames, locale: string): Promise<string> {
  const present = await findFile(names)
  if (present) return present
  const folder = await initialNotesApi.get()
  await fsApi.mkdir(folder, {recursive: true})
  return fsApi.join(folder, locale.startsWith("zh") ? names.zh : names.en)
}
