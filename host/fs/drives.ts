import {readFile, realpath, stat} from "node:fs/promises"
import {isAtOrBelow} from "../../packages/core"

/** Milliseconds between two looks. No system tells a watcher that a drive has covered its folder. */
const INTERVAL = 2000

/** Spaces and the like stand in the table as octal numbers. */
const unescapeMountPoint = (text: string) =>
  text.replace(/\\([0-7]{3})/g, (_, code: string) => String.fromCharCode(Number.parseInt(code, 8)))

/** Names the drives that hold a folder or are mounted in it; another text when one has come or gone. */
async function drivesOf(folder: string): Promise<string> {
  if (process.platform !== "linux") {
    const file = await stat(folder, {bigint: true}).catch(() => undefined)
    return file ? `${file.dev}:${file.ino}` : ""
  }
  const table = await readFile("/proc/self/mountinfo", "utf8").catch(() => "")
  const isConcerned = (line: string) => {
    const place = unescapeMountPoint(line.split(" ")[4] ?? "")
    return place.length > 1 && (isAtOrBelow(folder, place) || isAtOrBelow(place, folder))
  }
  return table.split("\n").filter(isConcerned).join("\n")
}

/** Calls back whenever a drive with or in the folder was mounted or ejected. Answers the function that ends it. */
export async function watchDrives(folder: string, onChange: () => Promise<void>): Promise<() => void> {
  const place = await realpath(folder)
  let known = await drivesOf(place)
  let timer: NodeJS.Timeout
  let isOver = false
  const look = async () => {
    const drives = await drivesOf(place)
    if (drives !== known && !isOver) {
      known = drives
      await onChange()
    }
    lookLater()
  }
  const lookLater = () => {
    if (!isOver) timer = setTimeout(look, INTERVAL).unref()
  }
  lookLater()
  return () => {
    isOver = true
    clearTimeout(timer)
  }
}
