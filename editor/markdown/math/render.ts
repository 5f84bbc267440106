import katex from "katex"

/** Typesets TeX as HTML. Errors show in their place; the source can't make links, pictures or HTML. */
export const typesetMath = (source: string, displayMode: boolean, throwOnError = false) =>
  katex.renderToString(source, {
    displayMode,
    throwOnError,
    // The library's own can't be read on dark pages.
    errorColor: "light-dark(#cf222e, #f85149)",
    strict: throwOnError ? "ignore" : "warn",
    trust: false,
  })

const delimiters = [
  ["$$", "$$"],
  ["\\[", "\\]"],
  ["$", "$"],
  ["\\(", "\\)"],
] as const

/** The formula itself: people write its delimiters also in blocks, where none are needed. */
function withoutDelimiters(text: string): string {
  const formula = text.trim()
  for (const [open, close] of delimiters)
    if (formula.length > open.length + close.length && formula.startsWith(open) && formula.endsWith(close))
      return formula.slice(open.length, -close.length).trim()
  return formula
}

/** Typesets the formula that a block holds. */
export const typesetMathBlock = (source: string) => typesetMath(withoutDelimiters(source), true)

export const renderMathBlock = (source: string) => `<div class="qz-math">${typesetMathBlock(source)}</div>\n`
