/** Code, which stays as it is, a formula between \( and \), or one between \[ and \] on lines of its own. */
const bracketed =
  /^ {0,3}(`{3,}|~{3,})[\s\S]*?(?:^ {0,3}\1|(?![\s\S]))|(`+)(?!`)[\s\S]*?[^`]\2(?!`)|\\\((.+?)\\\)|^([ \t]*)\\\[([\s\S]+?)\\\][ \t]*$/gm

/** Many models set formulas in brackets with a backslash, which are only brackets in Markdown. */
export const withDollars = (markdown: string) =>
  markdown.replace(bracketed, (whole, _fence, _code, inline?: string, indent?: string, display?: string) => {
    if (inline) return `$${inline.trim()}$`
    return display ? [`${indent}$$`, `${indent}${display.trim()}`, `${indent}$$`].join("\n") : whole
  })
