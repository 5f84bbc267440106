/*
 * Checks which grammar a fence's name leads to, through names, aliases, extensions and related
 * names.
 */
import {expect, it} from "vitest"
import {findFenceLanguage} from "."

it.each([
  ["py", "Python"],
  ["C#", "C#"],
  ["mjs", "JavaScript"],
  ["console", "Shell"],
  ["docker", "Dockerfile"],
  ["postgres", "SQL"],
  ["conf", "Properties files"],
  ["math", "LaTeX"],
  ["text", undefined],
  ["pyth", undefined],
])("colours code of the language %s as %s", (name, language) =>
  expect(findFenceLanguage(name)?.name).toBe(language),
)
