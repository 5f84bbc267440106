/*
 * Checks how paths are compared: their keys, what lies within a folder, what is hidden, and which
 * folder becomes the workspace of a file.
 */
import {expect, it} from "vitest"
import {baseName, isHiddenPath, isPathWithin, outlineKey, pathKey, samePath, workspaceRootFor} from "."

// Drive and network paths lose their capitals even when the system is "linux", because `pathKey`
// also goes by how a path is written.
it.each([
  ["C:\\Docs\\X.md", "c:/docs/x.md"],
  ["//Server/Share/X.md", "//server/share/x.md"],
  ["/home/A/x.md", "/home/A/x.md"],
])("knows %s as %s", (path, key) => {
  expect(pathKey(path, "linux")).toBe(key)
  expect(pathKey(`${path}/`, "linux")).toBe(key)
})

it("takes a backslash for a separator in Windows paths only", () => {
  const [inFolder, besideIt] = ["/notes/x/y.md", "/notes/x\\y.md"]
  for (const key of [pathKey, outlineKey]) {
    expect(key(besideIt, "linux")).not.toBe(key(inFolder, "linux"))
    expect(key(besideIt, "windows")).toBe(key(inFolder, "windows"))
  }
  expect(baseName(besideIt, "mac")).toBe("x\\y.md")
  expect(isPathWithin(besideIt, "/notes/x", "linux")).toBe(false)
})

it("compares whole folder names", () => {
  expect(isPathWithin("C:/Work/a.md", "c:/work/")).toBe(true)
  expect(isPathWithin("/work2/a.md", "/work")).toBe(false)
  // Two empty paths name nothing, so they are not the same file.
  expect(samePath("", "")).toBe(false)
  expect(["/a/.GIT/x", "/a/.folivant", "/a/.gitignore"].filter(path => isHiddenPath(path))).toEqual([
    "/a/.GIT/x",
    "/a/.folivant",
  ])
})

// An open folder is returned as it was written, and the longest recent folder wins. "/notes"
// doesn't contain itself, so its parent is shown.
it.each([
  ["C:\\Notes\\a\\b.md", "c:/notes", [], "c:/notes"],
  ["C:/Notes/a/b.md", undefined, ["C:/Notes", "C:/Notes/a"], "C:/Notes/a"],
  ["C:/Notes/a/b.md", undefined, [], "C:/Notes/a"],
  ["/notes", "/notes", [], "/"],
  ["D:\\x.md", undefined, [], "D:/"],
  ["/x.md", undefined, [], "/"],
])("shows %s, with %s open, in its folder", (path, root, recent, folder) =>
  expect(workspaceRootFor(path, root, recent)).toBe(folder),
)
