const numbering = /\\begin\{(equation|gather|align|alignat)\}([\s\S]*?)\\end\{\1\}/g
/** Parts with lines of their own, which have no numbers. */
const inner = /\\begin\{(\w+\*?)\}(?:(?!\\begin\b)[\s\S])*?\\end\{\1\}|\{[^{}]*\}/g

function withoutInner(source: string): string {
  const outer = source.replace(inner, "")
  return outer === source ? outer : withoutInner(outer)
}

/** How many lines of a formula get numbers. */
export function countEquations(formula: string): number {
  let count = 0
  for (const [, name, content] of formula.matchAll(numbering)) {
    const outer = withoutInner(content!)
    const lines = name === "equation" ? [outer] : outer.split(/\\\\|\\(?:cr|newline)\b/)
    count += lines.filter(line => !/\\(?:tag|notag|nonumber)\b/.test(line)).length
  }
  return count
}
