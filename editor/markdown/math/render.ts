import katex from "katex"

/** Typesets TeX as HTML. Errors show in their place; the source can't make links, pictures or HTML. */
export const typesetMath = (source: string, displayMode: boolean) =>
  katex.renderToString(source, {displayMode, throwOnError: false, trust: false})

export const renderMathBlock = (source: string) => `<div class="qz-math">${typesetMath(source, true)}</div>\n`
