import katex from "katex"

const namedColor = /(?<=style="(?:[^"]*;)?)(background-)?color:([#\w]+)(?=;)/g

/** Sources colour their formulas for light pages. On dark ones the same letters are lighter, and their grounds darker. */
const adaptColors = (html: string) =>
  html.replace(namedColor, (_, ground: string | undefined, color: string) => {
    const lightness = ground ? "min(l, 0.35)" : "max(l, 0.8)"
    return `${ground ?? ""}color:light-dark(${color}, oklch(from ${color} ${lightness} c h))`
  })

/** A line may break within a formula, but not between it and the comma behind it. */
function keepEnd(html: string): string {
  const last = html.lastIndexOf('<span class="katex-base">')
  const end = html.length - "</span></span>".length
  if (last < 0) return html
  return `${html.slice(0, last)}<span style="white-space:nowrap">${html.slice(last, end)}</span>${html.slice(end)}`
}

/** Typesets TeX as HTML. Errors show in their place; the source can't make links, pictures or HTML. */
export function typesetMath(source: string, displayMode: boolean, throwOnError = false): string {
  const html = katex.renderToString(source, {
    displayMode,
    throwOnError,
    // The library's own can't be read on dark pages.
    errorColor: "light-dark(#cf222e, #f85149)",
    strict: throwOnError ? "ignore" : "warn",
    trust: false,
  })
  return adaptColors(displayMode ? html : keepEnd(html))
}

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
