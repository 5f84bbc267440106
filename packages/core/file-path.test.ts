/*
 * Checks that differently written paths get one form, and that the helpers for folders, names,
 * addresses and references agree on it. One table drives most of it: each row is formed once, and
 * the formed path then goes through the other functions. The system is passed explicitly wherever
 * it matters, so the results don't depend on the machine that runs the tests.
 */
import {expect, it} from "vitest"
import {
  baseName,
  childPath,
  fileAddress,
  isPathWithin,
  parentFolder,
  pathKey,
  resolveFileReference,
  type System,
  samePath,
  toFilePath,
  workspaceRootFor,
} from "."

/** A path as somebody writes it, its form, the folder around it, and its address. */
const paths: [written: string, system: System, path: string, folder: string, address: string][] = [
  ["C:\\a b\\n.md", "windows", "C:/a b/n.md", "C:/a b", "file:///C:/a%20b/n.md"],
  ["c:/A B/n.md", "windows", "C:/A B/n.md", "C:/A B", "file:///C:/A%20B/n.md"],
  ["c:\\a b\\.\\x\\..\\n.md", "windows", "C:/a b/n.md", "C:/a b", "file:///C:/a%20b/n.md"],
  ["c:\\n.md", "windows", "C:/n.md", "C:/", "file:///C:/n.md"],
  ["\\\\server\\share\\n.md", "windows", "//server/share/n.md", "//server/share", "file://server/share/n.md"],
  [
    "\\\\server\\share\\..\\n.md",
    "windows",
    "//server/share/n.md",
    "//server/share",
    "file://server/share/n.md",
  ],
  ["/a/n.md", "linux", "/a/n.md", "/a", "file:///a/n.md"],
  ["/a//x/../n.md", "mac", "/a/n.md", "/a", "file:///a/n.md"],
]

it.each(paths)("gives %s on %s its one form", (written, system, path, folder, address) => {
  const formed = toFilePath(written, system)
  expect(formed).toBe(path)
  // Forming a path a second time must change nothing.
  expect(toFilePath(formed, system)).toBe(path)
  expect(parentFolder(formed, system)).toBe(folder)
  expect(childPath(parentFolder(formed, system), baseName(formed, system))).toBe(path)
  expect(toFilePath(`${folder}/`, system)).toBe(folder)
  expect(fileAddress(formed, system)).toBe(address)
  expect(resolveFileReference(formed, "n.md", system)).toBe(path)
  // The way back: the encoded address, with "%20" for a blank, leads to the same path.
  expect(resolveFileReference(formed, address, system)).toBe(path)
  expect(isPathWithin(formed, folder, system)).toBe(true)
  expect(workspaceRootFor(formed, undefined, [], system)).toBe(folder)
})

it("knows a file on Windows by any letters and separators", () => {
  const [one, other] = ["C:\\a b\\n.md", "c:/A B/n.md"]
  expect(pathKey(one, "windows")).toBe(pathKey(other, "windows"))
  expect(samePath(one, other, "windows")).toBe(true)
  expect(isPathWithin(one, "c:/A B", "windows")).toBe(true)
})

// On Linux a backslash belongs to the name, so it must survive the forming.
it("leaves names with a backslash as they are where they may have one, and nothing as nothing", () => {
  expect(toFilePath("/a\\b/n.md", "linux")).toBe("/a\\b/n.md")
  expect(toFilePath("")).toBe("")
})
