import {mkdir, stat} from "node:fs/promises"
import {dirname} from "node:path"
import {hasCode} from "../packages/core"

async function makeOne(folder: string) {
  try {
    await mkdir(folder)
  } catch (error) {
    if (!hasCode(error, "EEXIST") || !(await stat(folder)).isDirectory()) throw error
  }
}

/** Makes a folder with those around it. Where none can be made, Node.js' own way may try for ever. */
export async function makeFolder(folder: string): Promise<void> {
  try {
    await makeOne(folder)
  } catch (error) {
    const parent = dirname(folder)
    if (!hasCode(error, "ENOENT") || parent === folder) throw error
    await makeFolder(parent)
    await makeOne(folder)
  }
}
