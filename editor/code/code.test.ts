import {describe, expect, it} from "vitest"
import {imageTypeForPath} from "../../packages/core"
import {
  fenceLanguageNames,
  fenceLanguages,
  hasLanguageIcon,
  languageIcon,
  normalizeLanguageAlias,
} from "../syntax/languages"
import {codeFileIcon, codeFileLanguage, codeFileLanguages, resolveCodeFileLanguage} from "."

describe("the language of a file", () => {
  it.each([
    ["a.py", "python", "python"],
    ["A.PY", "python", "python"],
    ["notes.txt", "log", "text"],
    ["notes.text", "", "text"],
    ["data.csv", "", ".csv"],
    ["CMakeLists.txt", "cmake", "cmake"],
    ["Dockerfile.dev", "dockerfile", "docker"],
    ["Makefile", "", "make"],
    ["README", "", "text"],
    [".gitignore", "", "git"],
    [".env.local", "properties", "ini"],
    ["settings.ini", "ini", "ini"],
    ["x.m", "octave", "octave"],
    ["x.mm", "objective-c++", "objc"],
    ["conf\\nginx.conf", "nginx", "ini"],
    ["Jenkinsfile", "groovy", "groovy"],
    ["BUILD", "python", "python"],
    ["x.cls", "latex", "latex"],
    ["x.svg", "xml", "xml"],
  ])("%s: %s", (file, id, icon) =>
    expect(resolveCodeFileLanguage(file)).toMatchObject({id, icon: languageIcon(icon)}),
  )

  it.each(["x.asm", "x.zig", "x.graphql", "x.md"])("%s: none", file =>
    expect(resolveCodeFileLanguage(file)).toBeUndefined(),
  )
})

it.each([
  ["KaTeX", "latex", "LaTeX"],
  ["js", "js", "JavaScript"],
  ["text", "", "Plain text"],
  ["mermaid", "mermaid", "mermaid"],
  ["foo", "", "foo"],
])("finds the language %s", (text, id, name) => expect(codeFileLanguage(text)).toMatchObject({id, name}))

it("offers the languages that have an icon", async () => {
  expect(fenceLanguageNames).toEqual([...new Set(fenceLanguageNames)].sort())
  expect(fenceLanguageNames).toEqual(expect.arrayContaining(["python", "text", "katex", "mindmap"]))
  expect(codeFileLanguages.filter(({id}) => !hasLanguageIcon(id)).map(({id}) => id)).toEqual(["", "log"])
  expect(fenceLanguageNames.filter(name => !languageIcon(name).startsWith("<svg"))).toEqual([])
  const loaded = await Promise.all(fenceLanguages.map(language => language.load()))
  expect(loaded.every(({language}) => language.parser)).toBe(true)
})

it("reads what a user types as a language", () => {
  expect(["  Python ", "c++", "objective c", ""].map(normalizeLanguageAlias)).toEqual([
    "Python",
    "c++",
    undefined,
    "",
  ])
  expect(languageIcon("language-ts")).toBe(languageIcon(".ts"))
  expect(codeFileIcon("a.graphql")).toContain("MIT License")
})

it("knows pictures by their name", () => {
  expect(imageTypeForPath("C:\\x\\A.JPEG")?.mimeType).toBe("image/jpeg")
  expect(["archive.tar", "png", "a.b/png"].map(imageTypeForPath)).toEqual([undefined, undefined, undefined])
})
