import {compareByName, createNameFilter, scopeArguments} from "../../../packages/search"
import {pathInFolder, type SearchTask, withoutDot} from "./search-task"

/** Paths of the files that a search looks at, relative to the folder. */
export async function listFiles(task: SearchTask, folder = task.root): Promise<string[]> {
  const files: string[] = []
  const args = ["--files", "--null", ...scopeArguments(task.query)]
  await task.ripgrep({args, folder, separator: "\0"}, path => {
    files.push(withoutDot(path))
  })
  return files
}

/** Finds files by their names. The best ones come first, so all are looked at before any is reported. */
export async function searchFiles(task: SearchTask) {
  const matches = createNameFilter(task.query)
  const found = (await listFiles(task)).filter(matches).sort(compareByName(task.query.pattern))
  task.results.add(
    found.map(relativePath => ({kind: "file", path: pathInFolder(task, relativePath), relativePath})),
  )
}
