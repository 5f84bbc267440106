import {deviceNames, thisSystem} from "../core"
import type {SearchRequest} from "../core/channels/search"
import {escapeRegex} from "./escape-regex"

export const DEFAULT_MAX_FILE_SIZE = 32 * 1024 * 1024

/**
 * What a pattern may mean: names can hold brackets themselves, and some systems store an accent as a character of its
 * own.
 */
function meanings(pattern: string): string[] {
  const literal = pattern.replace(/[[\]]/g, "[$&]")
  return [
    ...new Set([pattern, literal].flatMap(glob => [glob, glob.normalize("NFC"), glob.normalize("NFD")])),
  ]
}

/** A folder's name stands for all that is in it. */
function includeGlobs(pattern: string): string[] {
  const folder = pattern.replace(/\/+$/, "")
  return [pattern, folder.includes("/") ? `${folder}/**` : `**/${folder}/**`]
}

/** Which files to look at. Values are joined to their options, since patterns may begin with "-". */
export function scopeArguments({includes = [], excludes = [], ...query}: SearchRequest): string[] {
  const ignoring =
    query.useIgnoreFiles === false
      ? ["--no-ignore"]
      : ["--no-ignore-parent", "--no-ignore-global", "--no-require-git"]
  return [
    "--no-config",
    "--no-messages",
    "--no-ignore-messages",
    "--path-separator=/",
    ...ignoring,
    ...includes
      .flatMap(meanings)
      .flatMap(includeGlobs)
      .map(glob => `--glob=${glob}`),
    ...excludes.flatMap(meanings).map(glob => `--glob=!${glob}`),
    ...(thisSystem === "windows" ? deviceNames.map(name => `--iglob=!{${name},${name}.*}`) : []),
  ]
}

/** Line breaks of an expression, and what else a backslash or a class of characters makes of its parts. */
const parts = /\r?\n|\\n|\\.|\[(?:\\.|[^\]\\])*\]/g

/** Has line breaks match those of any file. */
const anyLineBreak = (expression: string) =>
  expression.replace(parts, part => (/^(?:\r?\n|\\n)$/.test(part) ? "\\r?\\n" : part))

/** What to look for in them. */
export function patternArguments({pattern, regex, caseSensitive, wholeWord}: SearchRequest): string[] {
  const spansLines = regex ? /\n|\\n/.test(pattern) : pattern.includes("\n")
  const isLiteral = !regex && !spansLines
  const expression = isLiteral ? pattern : anyLineBreak(regex ? pattern : escapeRegex(pattern))
  return [
    "--json",
    "--crlf",
    caseSensitive ? "--case-sensitive" : "--ignore-case",
    ...(wholeWord ? ["--word-regexp"] : []),
    isLiteral ? "--fixed-strings" : "--engine=auto",
    ...(spansLines ? ["--multiline"] : []),
    `--regexp=${expression}`,
  ]
}
